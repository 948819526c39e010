/*
 * Defines four types under the names error, json, bool and uid, each made by build_simple from a
 * handful of functions and a record of operators. None of them is storable or bindable. The
 * provider at the end looks a name up among them, and a name outside the four, such as "date",
 * gives no type. Operators that read a member of an error or change a text come from two small
 * helpers, so missing values are handled in one place for each kind.
 */
import { COMPOSER_INPUT_TYPES } from '@/constants/composer';
import {
  and_message,
  format_boolean_message,
  format_boolean_number_message,
  or_message,
  to_bool,
  yes_no_members,
} from '@/core/core_ktypes/utilities/boolean_utilities';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import {
  equals,
  is_empty,
  is_not_empty,
  not_equals,
} from '@/core/core_ktypes/utilities/common_messages';
import { first_units, last_units } from '@/core/core_ktypes/utilities/cut_text';
import { StaticObject } from '@/db/values/StaticObject';
import type { KtypePlugin, KtypeProvider } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { own } from '@/u/shared/k_object';
import { cast_to_string } from '@/u/shared/k_string';
import { on_demand } from '@/u/shared/on_demand';

/** Out of a list, a record comes as a database value that holds it. */
const json = (value: AuthorValue) =>
  JSON.stringify(typeof value?.raw === 'function' ? value.raw() : value);

/** The error handed to the workflows that handle one. */
const error = () =>
  build_simple('error', {
    display: () => 'Error',
    runmode_display: (value) => value?.child?.('message').get(),
    // An error equals nothing, itself included, so a list that holds it still answers no when
    // asked whether it contains it.
    equals: () => false,
    get_sample: () =>
      new StaticObject({ code: 'SAMPLE', message: 'THIS IS A SAMPLE' }, null, 'sys.error'),
    cast: (value) => value,
    convert_to_kestro_instance: (value) => value,
    storable: false,
    bindable: false,
    messages: {
      code: error_field("'s code", 'code'),
      message: error_field("'s message", 'message'),
    },
  });

function error_field(description: string, name: string): MessageSpec {
  return {
    description,
    section: 'Data Fields',
    ret_ktype: 'text',
    // For a missing error the chain stops early and gives undefined instead of throwing on child.
    fn: (value) => value?.child?.(name).get(),
  };
}

const raw_json = () =>
  build_simple('json', {
    display: () => 'json',
    runmode_display: json,
    // The serialized texts are compared, so the order of keys counts: { a: 1, b: 2 } and { b: 2,
    // a: 1 } differ. A value with raw() is unwrapped before that.
    equals: (a, b) => json(a) === json(b),
    get_sample: () => ({}),
    cast: (value) => value,
    storable: false,
    bindable: false,
    messages: {},
  });

/** What comparisons and conditions give. */
const bool = () =>
  build_simple('bool', {
    ...yes_no_members,
    synonyms: ['boolean'],
    storable: false,
    bindable: false,
    messages: {
      and_: { ...and_message, can_shortcircuit_args: (value) => !to_bool(value) },
      or_: { ...or_message, can_shortcircuit_args: (value) => !!to_bool(value) },
      format_boolean: format_boolean_message,
      format_boolean_number: format_boolean_number_message,
    },
  });

/** An identifier: the length of an id, its beginning and its end may be asked for. */
const uid = () =>
  build_simple('uid', {
    display: () => 'unique identifier',
    runmode_display: cast_to_string,
    equals: (a, b) => a === b,
    get_sample: () => 'asdf234sdz',
    cast: cast_to_string,
    composer_input_type: COMPOSER_INPUT_TYPES.TEXT,
    synonyms: ['text'],
    storable: false,
    bindable: false,
    messages: {
      equals: equals('text'),
      not_equals: not_equals('text'),
      is_empty: is_empty(),
      is_not_empty: is_not_empty(),
      trimmed: of_text(':trimmed', (text) => text.trim()),
      length: {
        description: ':number of characters',
        section: 'Other Operators',
        ret_ktype: 'number',
        // The cast comes first so that null counts as an empty text and gives 0.
        fn: (value) => cast_to_string(value).length,
      },
      truncated: { ...of_text('truncated to ', first_units), arg_ktype: 'number' },
      truncated_right: { ...of_text('truncated from end to ', last_units), arg_ktype: 'number' },
    },
  });

function of_text(
  description: string,
  change: (text: string, arg: AuthorValue) => string,
): MessageSpec {
  return {
    description,
    section: 'Other Operators',
    ret_ktype: 'text',
    // A method and not an arrow function, because it reads ret_ktype_null from this; a caller has
    // to invoke it on an object that offers that method. A value that isn't a string never reaches
    // change, so null truncated to 3 gives the empty text.
    fn(value, arg) {
      return typeof value === 'string' ? change(value, arg) : this.ret_ktype_null();
    },
  };
}

const types = on_demand<KtypePlugin>({ error, json: raw_json, bool, uid });

/** The types of what expressions compute and nobody stores. */
const sys: KtypeProvider = {
  get: (name) => own(types, name),
  list: () => [],
  display: () => 'sys',
};
export default sys;
