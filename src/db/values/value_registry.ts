import type { AuthorValue } from '@/lang/types';
import { UnexpectedError } from '@/u/shared/errors';

type ValueClass = abstract new (...args: AuthorValue[]) => object;
type Constructor = new (...args: AuthorValue[]) => AuthorValue;

const classes = new Map<string, ValueClass>();

/** The classes of database values, by name: whoever asks here needs none of their modules. */
export function add(name: string, value_class: ValueClass): void {
  classes.set(name, value_class);
}
export function get(name: string): ValueClass {
  const value_class = classes.get(name);
  if (!value_class) throw new UnexpectedError('Unknown db value type', { name });
  return value_class;
}
export function create(name: string, ...args: AuthorValue[]): AuthorValue {
  return new (get(name) as Constructor)(...args);
}
export const has = (name: string) => classes.has(name);
export const is = (value: unknown, name: string) => value instanceof get(name);
export const list = () => [...classes.keys()];
