export * from './k_object/equality';
export * from './k_object/json';
export * from './k_object/kinds';
export * from './k_object/members';
export * from './k_object/merge';
export * from './k_object/order';

/**
 * All arguments reach the constructor: used as a `map` callback, it passes on index and list too.
 */
export function make_new<A extends unknown[], T>(type: new (...args: A) => T): (...args: A) => T {
  return (...args) => new type(...args);
}
