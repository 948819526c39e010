import { COMPOSER_INPUT_TYPES } from '@/constants/composer';
import { get_json_encode_msg } from '@/core/core_elements/core_elements_utilities/plain_values';
import {
  bool_equals,
  format_boolean_message,
  format_boolean_number_message,
  render_bool,
  to_bool,
} from '@/core/core_ktypes/utilities/boolean_utilities';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import { not_equals } from '@/core/core_ktypes/utilities/common_messages';
import type { AuthorValue, MessageSpec } from '@/lang/types';
import { or_throw } from '@/lib';

/** A yes/no value of a field. What comparisons give is a "sys.bool". */
export default build_simple('boolean', {
  display: () => 'yes / no',
  runmode_display: render_bool,
  export_to_string: (value, options) =>
    options?.booleans_yes_no ? render_bool(value) : (value ?? false),
  equals: bool_equals,
  get_sample: () => true,
  cast: to_bool,
  from_human,
  get_JS_object: (value) => to_bool(value) ?? false,
  JS_to_kestro: to_bool,
  convert_to_kestro_instance: to_bool,
  composer_input_type: COMPOSER_INPUT_TYPES.BOOLEAN,
  can_sort: false,
  storable: true,
  bindable: false,
  messages: {
    is_true: test(' is yes', to_bool),
    is_false: test(' is no', (value) => !to_bool(value)),
    and_: {
      ...connects(' and '),
      fn: (value, arg) => {
        const flag = to_bool(value);
        return flag ? to_bool(arg) : flag;
      },
    },
    or_: { ...connects(' or '), fn: (value, arg) => to_bool(value) || to_bool(arg) },
    not_equals: not_equals('sys.bool'),
    format_boolean: format_boolean_message,
    format_boolean_number: format_boolean_number_message,
    format_json_encode: get_json_encode_msg('boolean'),
  },
});

function test(description: string, fn: (value: AuthorValue) => boolean | null): MessageSpec {
  return { description, section: 'Operators', ret_ktype: 'sys.bool', fn };
}

function connects(description: string): MessageSpec {
  return {
    description,
    section: 'Operators',
    ret_ktype: 'sys.bool',
    arg_ktype: 'sys.bool',
    no_composer: true,
  };
}

/** The words for yes and no of the app's language count beside the English ones. */
function from_human(text: AuthorValue): boolean | null {
  if (typeof text !== 'string') return to_bool(text);
  const is_word = (key: string) =>
    or_throw().get_text('BUILT_IN', key)?.toLowerCase() === text.toLowerCase();
  if (is_word('YES')) return true;
  return is_word('NO') ? false : to_bool(text);
}
