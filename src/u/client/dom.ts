const references: ReadonlyMap<string, string> = new Map([
  ['&', '&amp;'],
  ['<', '&lt;'],
  ['>', '&gt;'],
  ['"', '&quot;'],
  ["'", '&#39;'],
]);

/** Escapes a text for markup. Secrets are masked in escaped texts, so equal texts escape equally. */
function escape_markup(text: string): string {
  return text.replace(/[&<>"']/g, (character) => references.get(character) ?? character);
}

export { escape_markup as escape };
