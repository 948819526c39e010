import { Refusal } from './refusal.ts';

/**
 * Each takes some forty bytes, however short it is written. A phone sends a hundred thousand when it watches
 * many searches that name thousands of things.
 */
const MOST_VALUES = 1_000_000;

const [QUOTE, BACKSLASH, COMMA, LIST, RECORD] = Buffer.from('"\\,[{');

/** A small body can stand for more than the server can hold, and has to be read whole before its shape is known. */
export function refuse_many_values(body: Uint8Array): void {
  let count = 0;
  let is_in_text = false;
  for (let at = 0; at < body.length; at++) {
    const sign = body[at];
    if (sign === QUOTE) is_in_text = !is_in_text;
    else if (sign === BACKSLASH) at++;
    else if (is_in_text) continue;
    // One of these stands before each value of JSON.
    else if (sign === COMMA || sign === LIST || sign === RECORD) count++;
    if (count > MOST_VALUES) {
      throw new Refusal(413, 'ClientError', `The body has more than ${MOST_VALUES} values`);
    }
  }
}
