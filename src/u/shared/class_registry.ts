import type { AuthorValue } from '@/lang/contracts/values';
import { UnexpectedError } from './errors';

export type AnyClass = abstract new (...args: AuthorValue[]) => object;

/** Classes by name: whoever asks here needs none of their modules. */
export function class_registry<Class extends AnyClass>(complaint: string) {
  const classes = new Map<string, Class>();
  const get = (name: string): Class => {
    const found = classes.get(name);
    if (!found) throw new UnexpectedError(complaint, { name });
    return found;
  };
  return {
    add: (name: string, added: Class): void => void classes.set(name, added),
    get,
    create(name: string, ...args: AuthorValue[]): AuthorValue {
      const found: AnyClass = get(name);
      return new (found as new (...args: AuthorValue[]) => AuthorValue)(...args);
    },
    has: (name: string): boolean => classes.has(name),
    is: (value: unknown, name: string): boolean => value instanceof get(name),
    list: (): string[] => [...classes.keys()],
  };
}
