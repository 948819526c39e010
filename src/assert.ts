/** Checks of plugin code, which hear in the console that they ran. */
export function assert(condition: unknown, message?: string): asserts condition {
  console.log(`Asserting true: ${condition}`);
  if (!condition) fail(message ?? `expected true, got: ${condition}`);
}

export function fail(message?: string): never {
  throw new Error(message);
}
