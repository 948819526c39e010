const references: ReadonlyMap<string, string> = new Map([
  ['&', '&amp;'],
  ['<', '&lt;'],
  ['>', '&gt;'],
  ['"', '&quot;'],
  ["'", '&#39;'],
]);

/** Equal texts escape equally: secrets are found in pages by it. */
export const escape_markup = (text: string): string =>
  text.replace(/[&<>"']/g, (character) => references.get(character) ?? character);
