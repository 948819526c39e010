/** Shared code tests for a browser's objects by name: the names exist, the objects may be empty. */
export function initialize_globals(): void {
  const scope = globalThis as Record<string, unknown>;
  for (const name of ['window', 'document', 'navigator']) scope[name] ??= {};
}

export function initialize(): void {
  Error.stackTraceLimit = 50;
  initialize_globals();
}
