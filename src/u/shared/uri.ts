/** Halves of a character that lack the other half: no encoding knows them. */
const lone_surrogates = /[\ud800-\udfff]/gu;

/** Never fails: half a character becomes U+FFFD. */
export function encode_uri_component(text: string): string {
  return encodeURIComponent(text.replace(lone_surrogates, '\ufffd'));
}

/** A text that is not well encoded, such as "100%", comes back as it is. */
export function decode_uri_component(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
