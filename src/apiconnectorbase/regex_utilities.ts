/** For a pattern: the text stands for itself. */
export const escape_regex = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** What stands between the delimiters. A run that begins anew within itself is none, with all that it holds. */
const NAMED = new Map([
  ['bracket', /\[(?:([^[\]]+)|[^\]]+)\]/g],
  ['less_than', /<(?:([^<>]+)|[^>]+)>/g],
]);

/** The names in a template, each once; whole numbers come first. */
export function find_between_characters(
  text: string | null | undefined,
  delimiter: string,
): string[] {
  if (!text) return [];
  const end = delimiter.replace(/[\\.^$*+?]/g, '\\$&');
  const pattern = NAMED.get(delimiter) ?? new RegExp(`${end}(.*?)${end}`, 'g');
  const names = Array.from(text.matchAll(pattern), ([, name]) => name);
  return Object.keys(Object.fromEntries(names.flatMap((name) => (name ? [[name, true]] : []))));
}
