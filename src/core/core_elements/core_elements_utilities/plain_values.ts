/*
 * Helps plain JavaScript values and data types meet: one function reports a value that doesn't
 * fit, the other makes an operator that writes a value as JSON.
 */
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { UnexpectedError } from '@/u/shared/errors';
import { json_stringify } from '@/u/shared/k_object';

/** For plain values of plugin code that a data type can't take. */
export function generate_JS_to_kestro_error(expected: string, value: AuthorValue): never {
  throw new UnexpectedError(
    `Expected a ${expected}, but got a ${typeof value} (original data: ${json_stringify(value, null, true)})`,
  );
}

export function get_json_encode_msg(ktype_id: string): MessageSpec {
  return {
    description: ':formatted as JSON-safe',
    section: 'Other Operators',
    ret_ktype: 'text',
    // Cast to the type first; a missing result becomes null and so the text 'null'.
    fn: (value) => json_stringify(ktypes.get(ktype_id).cast(value) ?? null),
  };
}
