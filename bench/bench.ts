/**
 * What a file of measurements exports as its default: for each row of the table the contestants.
 * Each prepares its work and gives either the function to be timed or a figure of its own.
 */
export type Bench = Record<string, Record<string, () => Measured | Promise<Measured>>>;
/** A figure that is a bare number counts as milliseconds, of which the fewest are kept. */
type Measured = (() => unknown) | { figure: string };
