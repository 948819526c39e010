import { shrink_object } from '@/lang/json/shrinks';
import { definition } from './app/definition.ts';
import type { Definition } from './app/ship.ts';
import type { Stored } from './app/stored_forms.ts';

const COPIES_OF_ELEMENTS = 40;
const stored_size = (value: Stored) => JSON.stringify(shrink_object(value)).length;

/** The example app with as many further, crowded views as bring its stored form to the size. */
export function generate(megabytes: number): Definition {
  const mobile_views = { ...definition.mobile_views };
  const patterns = Object.values(mobile_views).map((view) => ({
    ...view,
    elements: Object.assign(
      {},
      ...Array.from(
        { length: COPIES_OF_ELEMENTS },
        (_, copy) => with_new_ids({ elements: view.elements }, `_${copy}`).elements,
      ),
    ),
  }));
  let size = stored_size(definition);
  while (size < megabytes * 1e6) {
    for (const pattern of patterns) {
      const number = Object.keys(mobile_views).length;
      const view = with_new_ids(pattern, `_view_${number}`);
      mobile_views[view.id] = { ...view, name: `${view.name} ${number}` };
      size += stored_size(view);
    }
  }
  return { ...definition, mobile_views };
}

/** A copy in which each id that the record gives out is another, wherever it stands. */
function with_new_ids<T extends Stored>(record: T, suffix: string): T {
  const text = JSON.stringify(record);
  const ids = new Set(text.matchAll(/"id":"([^"]+)"/g).map(([, id]) => id));
  return JSON.parse(
    text.replace(/"((?:[^"\\]|\\.)*)"/g, (quoted, word) =>
      ids.has(word) ? `"${word}${suffix}"` : quoted,
    ),
  );
}
