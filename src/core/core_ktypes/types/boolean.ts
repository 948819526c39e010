/*
 * Defines the storable yes/no type from the members it shares with "sys.bool", adding operators
 * that can also become database constraints and a reading of typed text in the app's language.
 * Anything that isn't one of the app's own words falls through to to_bool, so the shared rules
 * decide the rest.
 */
import { get_json_encode_msg } from '@/core/core_elements/core_elements_utilities/plain_values';
import {
  and_message,
  format_boolean_message,
  format_boolean_number_message,
  or_message,
  to_bool,
  yes_no_members,
} from '@/core/core_ktypes/utilities/boolean_utilities';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import { not_equals } from '@/core/core_ktypes/utilities/common_messages';
import { is_false, is_true } from '@/db/postgres_constraints';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';

/** A yes/no value of a field. What comparisons give is a "sys.bool". */
export default build_simple('boolean', {
  ...yes_no_members,
  from_human,
  JS_to_kestro: to_bool,
  can_sort: false,
  storable: true,
  bindable: false,
  messages: {
    is_true: { ...test(' is yes', to_bool), build_pg_constraint: is_true },
    is_false: { ...test(' is no', (value) => !to_bool(value)), build_pg_constraint: is_false },
    and_: { ...and_message, no_composer: true },
    or_: { ...or_message, no_composer: true },
    not_equals: not_equals('sys.bool'),
    format_boolean: format_boolean_message,
    format_boolean_number: format_boolean_number_message,
    format_json_encode: get_json_encode_msg('boolean'),
  },
});

/**
 * Has to stay a function declaration: the export above calls it while the module loads, and a
 * const would not be initialized by then. The fn decides what a missing value means: is_true
 * passes on the null of to_bool, is_false negates it and gives true.
 */
function test(description: string, fn: (value: AuthorValue) => boolean | null): MessageSpec {
  return { description, section: 'Operators', ret_ktype: 'sys.bool', fn };
}

/** The words for yes and no of the app's language count beside the English ones. */
function from_human(text: AuthorValue): boolean | null {
  if (typeof text !== 'string') return to_bool(text);
  const is_word = (key: string) =>
    or_throw().get_text('BUILT_IN', key)?.toLowerCase() === text.toLowerCase();
  // With French words "OUI" matches here, "yes" is left to to_bool and gives true, and "maybe"
  // ends as null.
  if (is_word('YES')) return true;
  return is_word('NO') ? false : to_bool(text);
}
