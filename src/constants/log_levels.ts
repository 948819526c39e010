/** Rises with the level. Compare levels through `level_gte`. */
export const LEVEL_SEVERITY = { debug: 0, verbose: 1, info: 2, warn: 3, error: 4, fatal: 5 };

export type Level = keyof typeof LEVEL_SEVERITY;
