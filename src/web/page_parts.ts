/*
 * Which parts of the runtime a page needs beside the main script (`parts/`). A page waits for them at its
 * start, and its server names their files in the document, so that a browser asks for all at once. Both
 * run this file, the server in plain Node: it may import nothing.
 */

const types = (...names: string[]) => new RegExp(`"(${names.join('|')})"`);

/** What the definition of a page holds that needs the part. */
const told_by = {
  inputs: types(
    ...['Input', 'MultiLineInput', 'Checkbox', 'RadioButtons', 'Dropdown', 'AutocompleteDropdown'],
    ...['DateInput', 'SliderInput', 'FileInput', 'PictureInput'],
  ),
  tables: types('Table'),
  media: types('GoogleMap', 'Video'),
  icons: /\bfa-/,
};

export type UsedPart = keyof typeof told_by | 'zones';

/** What the next page may well need. */
export const often_used = Object.keys(told_by) as (keyof typeof told_by)[];

/** Of an app's definition, with long keys or short ones: what counts is found by its name, wherever it stands. */
interface Given {
  page: object;
  reusable_elements?: object | null;
  plugins?: object | null;
}

/** To load a part in vain hurts nobody. */
export function parts_of({ page, reusable_elements, plugins }: Given): UsedPart[] {
  const text = with_reusable(JSON.stringify(page), Object.values(reusable_elements ?? {}));
  const parts = often_used.filter((part) => told_by[part].test(text));
  return JSON.stringify(plugins ?? {}).includes('moment') ? [...parts, 'zones'] : parts;
}

/** Adds the reusable elements that the text places, and what those place. */
function with_reusable(text: string, elements: ({ id?: string } | null)[]): string {
  const placed = elements.filter((one) => one?.id && text.includes(`"${one.id}"`));
  if (!placed.length) return text;
  const others = elements.filter((one) => !placed.includes(one));
  return with_reusable(text + JSON.stringify(placed), others);
}
