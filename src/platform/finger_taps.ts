/** A phone tells a tap once. */
export function claim_taps(_view: unknown): void {}
