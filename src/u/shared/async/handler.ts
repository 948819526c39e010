/** Written as a method, so that what gives texts passes for what gives anything. */
export type Handler<T> = { handle(value: T): void }['handle'];
export type Equality<T> = { equals(value: T, old: T): boolean }['equals'];
