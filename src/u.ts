import * as namespace from './u/index';

export * from './u/index';

declare global {
  /** The shared helpers, for code that can't import them. */
  var u: typeof namespace;
}
globalThis.u = namespace;
