import type { Store } from '../data/store.ts';

export type EditorIds = ReturnType<typeof editor_ids>;

/**
 * Ids of new objects are a count and the number of the editor that made them. Counts only rise, and
 * each browser has a number of its own, so no id comes twice.
 */
export function editor_ids(store: Store) {
  const counts = store.kept<number>('count of app ids');
  const editors = store.kept<number>('editor');
  const listeners: Array<(appname: string) => void> = [];
  const count = (appname: string): number => counts.get(appname) ?? 1;

  return {
    count,
    /** Gives the count that holds. */
    raise(appname: string, to: number): number {
      if (to <= count(appname)) return count(appname);
      counts.put(appname, to);
      for (const tell of listeners) tell(appname);
      return to;
    },
    on_raise: (listener: (appname: string) => void) => void listeners.push(listener),

    editor(browser_id: string): number {
      const known = editors.get(browser_id);
      if (known) return known;
      const made = editors.under('').length + 1;
      editors.put(browser_id, made);
      return made;
    },
  };
}
