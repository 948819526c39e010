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
  tables: types('Table(MainAxis|CrossAxis|Cell)?'),
  media: types('GoogleMap', 'Video'),
  icons: /\bfa-/,
  // Of phones. A copy of one on a web page shows at least what it holds.
  previews: types(
    ...['AppBar(Button)?', 'TabBar', 'TabItem', 'Sheet', 'WebView', 'SwipeAction', 'SectionHeader'],
    '(Vertical|Horizontal|Section|Short|Selectable)List(Item)?',
  ),
};

/** What the code of plugins holds, or scripts that the app's author has put into its pages. */
const told_by_code = {
  zones: /moment-timezone|require_date_library/,
  // They ask for modules of the runtime by their paths: `u.require ('./box')`.
  offered: /require\W/,
  panels: /require\W/,
};

export type UsedPart = keyof typeof told_by | keyof typeof told_by_code;

/** What the next page may well need. */
export const often_used = ['inputs', 'tables', 'media', 'icons'] as const;
const used_by_elements = Object.keys(told_by) as (keyof typeof told_by)[];
const used_by_code = Object.keys(told_by_code) as (keyof typeof told_by_code)[];

/** Of an app's definition, with long keys or short ones: what counts is found by its name, wherever it stands. */
interface Given {
  page: object;
  reusable_elements?: object | null;
  plugins?: unknown;
  settings?: unknown;
}

/** To load a part in vain hurts nobody. */
export function parts_of({ page, reusable_elements, plugins, settings }: Given): UsedPart[] {
  const text = with_reusable(JSON.stringify(page), Object.values(reusable_elements ?? {}));
  const code = text + JSON.stringify([plugins, settings]);
  return [
    ...used_by_elements.filter((part) => told_by[part].test(text)),
    ...used_by_code.filter((part) => told_by_code[part].test(code)),
  ];
}

/** What may be the id of an element: a text without the signs that part two texts. */
const WORD = /"([^",:\\]+)"/g;

/** Adds the reusable elements that the text places, and what those place. Each is read once. */
function with_reusable(text: string, elements: ({ id?: string } | null)[]): string {
  const left = new Map(elements.map((one) => [one?.id, one]));
  const texts = [text];
  // It grows while it is read.
  for (const one of texts) {
    for (const [, id] of one.matchAll(WORD)) {
      const placed = left.get(id);
      if (placed) texts.push(JSON.stringify(placed));
      left.delete(id);
    }
  }
  return texts.join('');
}
