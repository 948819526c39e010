import type { Definition } from '../../app/ship.ts';
import { records_in } from '../../app/stored_forms.ts';
import type { Store } from '../data/store.ts';

/**
 * Visitors have links to a page, and pages that link to it, from before its author has given it another
 * name. By the former name it is found until another page has that.
 */
export function page_names(store: Store) {
  const pages = store.kept<string>('former page name');
  const key = ({ _id }: Definition, name: string) => `${_id} ${name}`;
  return {
    /** Another definition takes the place of one. */
    follow(before: Definition, now: Definition): void {
      if (before._id !== now._id) return;
      const names = new Map(records_in(now.pages).map(([, { id, name }]) => [id, name]));
      for (const [, { id, name }] of records_in(before.pages)) {
        if (id && names.has(id) && names.get(id) !== name) pages.put(key(now, name), id);
      }
    },
    /** The name that the page has now. */
    now(app: Definition, name: string): string | undefined {
      const id = pages.get(key(app, name));
      return id && records_in(app.pages).find(([, page]) => page.id === id)?.[1].name;
    },
  };
}
