import * as namespace from './u/index';

export * from './u/index';

declare global {
  /** The shared helpers, for code that can't import them. */
  var u: typeof namespace;
}
// Takes the place of the getter that loads this module at the first use.
Object.defineProperty(globalThis, 'u', { value: namespace, configurable: true });
