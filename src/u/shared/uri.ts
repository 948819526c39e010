/** Half a character, left by a cut, has no bytes of its own in any encoding: it becomes U+FFFD. */
export const well_formed = (text: string): string => text.replace(/[\ud800-\udfff]/gu, '\ufffd');

/** Never fails, whatever the text. */
export function encode_uri_component(text: string): string {
  return encodeURIComponent(well_formed(text));
}

/** A text that is not well encoded, such as "100%", comes back as it is. */
export function decode_uri_component(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
