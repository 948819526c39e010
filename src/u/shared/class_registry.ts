/*
 * Keeps a map of classes already known and a list of offers, which are loaders by name. `get`
 * looks in the map, then runs the first matching loader and stores its class, so a later request
 * doesn't load it again. `create` and `is` go through `get`; `has` and `list` run no loader.
 */
import type { AuthorValue } from '@/lang/contracts/values';
import { UnexpectedError } from './errors';

type AnyClass = abstract new (...args: AuthorValue[]) => AuthorValue;

/** Classes by name: whoever asks here needs none of their modules. `Classes` tells which is which. */
export function class_registry<
  Classes extends { [Name in keyof Classes]: AnyClass } = Record<string, AnyClass>,
>(complaint: string) {
  type Name = keyof Classes & string;
  type Offer = { readonly [N in Name]?: () => Classes[N] };
  const classes = new Map<string, AnyClass>();
  const offers: Offer[] = [];
  // Own keys only, so a name like `toString` finds no inherited function; the earliest offer wins.
  const find_offer = (name: string) => offers.find((offer) => Object.hasOwn(offer, name));
  const get = <N extends Name>(name: N): Classes[N] => {
    let found = classes.get(name);
    if (!found) {
      found = find_offer(name)?.[name]?.();
      if (!found) throw new UnexpectedError(complaint, { name });
      classes.set(name, found);
    }
    return found as Classes[N];
  };
  return {
    add: <N extends Name>(name: N, added: Classes[N]): void => void classes.set(name, added),
    /** The module of such a class runs when somebody asks for it. */
    offer: (loaders: Offer): void => void offers.push(loaders),
    get,
    create<N extends Name>(
      name: N,
      ...args: ConstructorParameters<Classes[N]>
    ): InstanceType<Classes[N]> {
      const found: AnyClass = get(name);
      return new (found as new (...args: AuthorValue[]) => AuthorValue)(...args);
    },
    has: (name: string): name is Name => classes.has(name) || !!find_offer(name),
    // Loads the class if need be, and throws the complaint for an unknown name.
    is: (value: unknown, name: Name): boolean => value instanceof get(name),
    list: (): Name[] => [...new Set([...offers.flatMap(Object.keys), ...classes.keys()])] as Name[],
  };
}
