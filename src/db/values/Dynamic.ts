/** Tells database values from all others. */
export class Dynamic {}
