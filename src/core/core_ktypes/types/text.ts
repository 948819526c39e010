/*
 * Builds the plugin of the text type: shared text members plus a table of operators. Operators
 * made by `computes`, or by `joins` on top of it, are wrapped by `of_text`, which refuses overlong
 * texts before any work is done. `takes` adds the named fields that an operator reads from its
 * properties. Values that aren't texts reach the operators too, so each decides for itself whether
 * to cast them or to answer with an empty result.
 */
import {
  generate_JS_to_kestro_error,
  get_json_encode_msg,
} from '@/core/core_elements/core_elements_utilities/plain_values';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import {
  compares,
  ending_with,
  equals,
  is_empty,
  is_not_empty,
  not_equals,
  only_server_knows,
} from '@/core/core_ktypes/utilities/common_messages';
import { first_units, last_units } from '@/core/core_ktypes/utilities/cut_text';
import { number_in_text } from '@/core/core_ktypes/utilities/number_in_text';
import { format_name, format_text } from '@/core/core_ktypes/utilities/text_formats';
import { text_members } from '@/core/core_ktypes/utilities/text_members';
import { find_matches, replace_matches } from '@/core/core_ktypes/utilities/text_patterns';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { S } from '@/lang/json/shrinks';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { OwnerError } from '@/u/shared/errors';
import { is_blank } from '@/u/shared/k_object';
import { cast_to_string, is_email, toTitleCase } from '@/u/shared/k_string';

type Properties = Record<string, AuthorValue>;

const is_text = (value: AuthorValue): value is string => typeof value === 'string';
/**
 * Tells a text with characters from an empty one; a single space counts as filled.
 */
const is_filled = (value: AuthorValue): value is string => is_text(value) && value !== '';
/**
 * The search is case-sensitive. A value that is no text contains nothing, so `not_contains` is
 * true for null.
 */
const contains = (value: AuthorValue, part: AuthorValue) =>
  is_text(value) && value.includes(cast_to_string(part));
/**
 * Spreads the texts into a new array, as the parameter is readonly.
 */
const list_of = (texts: readonly string[]) =>
  or_throw()
    .db_instance()
    .static_list('text', [...texts]);

/**
 * The shared members are spread first, so a member of the same name given below wins. The
 * factories used in the table are function declarations further down, which are hoisted and thus
 * ready when it is evaluated.
 */
export default build_simple('text', {
  ...text_members,
  display: () => 'text',
  get_sample: () => 'Lorem ipsum...',
  JS_to_kestro(value) {
    // Only null and undefined become an empty text; a number or an object is an error instead of
    // being cast.
    if (value == null) return '';
    return is_text(value) ? value : generate_JS_to_kestro_error('string', value);
  },
  can_sort: true,
  messages: {
    equals: equals('text'),
    not_equals: not_equals('text'),
    contains: compares(' contains ', 'text', contains),
    not_contains: compares(" doesn't contain ", 'text', (value, part) => !contains(value, part)),
    is_empty: is_empty(),
    is_not_empty: is_not_empty(),
    to_capitalized_words: computes(':capitalized words', (value) =>
      cast_to_string(toTitleCase(value, true)),
    ),
    to_uppercase: computes(':uppercase', (value) => (is_text(value) ? value.toUpperCase() : '')),
    to_lowercase: computes(':lowercase', (value) => (is_text(value) ? value.toLowerCase() : '')),
    format_text: {
      ...computes(
        (node) => `:formatted as${ending_with(node, 'formatting_type', format_name)}`,
        (value, _arg, properties) =>
          is_absent(value) ? '' : format_text(cast_to_string(value), properties),
      ),
      ...takes({
        formatting_type: {},
        replace_space: { default: true },
        hmac_key: {},
        encode_b64: {},
      }),
      // The phone has no secrets to sign with.
      no_frozen_state: only_server_knows,
    },
    use_text_as: {
      ...computes(
        (node) => `:used as${ending_with(node, 'data_type', name_use)}`,
        (value, _arg, _properties, raw) => {
          // The type is read from the stored expression by the same `data_type` that determines
          // the operator's return type, so the two can't disagree. A missing type, or a cast that
          // yields null, leaves the text as it is.
          const type = ktypes.get(data_type(raw));
          return type.is_missing() ? value : (type.cast(value) ?? value);
        },
        data_type,
      ),
      ...takes({ data_type: {} }),
    },
    trimmed: computes(':trimmed', (value) => (is_text(value) ? value.trim() : '')),
    length: computes(':number of characters', (value) => cast_to_string(value).length, 'number'),
    extract_from_text: {
      ...computes(
        (node) => `:extract${ending_with(node, 'component_to_extract')}`,
        (value, _arg, properties) => extract_from_email(value, properties),
      ),
      ...takes({ text_type: {}, component_to_extract: {} }),
    },
    convert_to_number: computes(
      ':converted to number',
      (value) => number_in_text(cast_to_string(value)),
      'number',
    ),
    split_by: {
      ...computes(
        (node) => `:split by${show_separator(node)}`,
        (value, _arg, { separator }) =>
          list_of(is_filled(value) ? value.split(cast_to_string(separator) || '\n') : []),
        'list.text',
      ),
      ...takes({ separator: {} }),
    },
    find_replace: {
      ...computes(':find & replace', (value, _arg, properties) =>
        find_and_replace(value, properties),
      ),
      ...takes({ find: {}, use_regex: { default: false }, replace: { optional: true } }),
    },
    extract_regex: {
      ...computes(
        ':extract with Regex',
        (value, _arg, { regex }) =>
          list_of(is_filled(value) && !is_blank(regex) ? find_matches(value, regex) : []),
        'list.text',
      ),
      ...takes({ regex: {} }),
    },
    append: joins(' append ', 'text', (value, arg) => cast_to_string(value) + cast_to_string(arg)),
    defaulting_to: joins(' defaulting to ', 'text', (value, arg) =>
      is_blank(value) ? (arg ?? '') : value,
    ),
    truncated: joins(' truncated to ', 'number', (value, count) =>
      is_text(value) ? first_units(value, count) : '',
    ),
    truncated_right: joins(' truncated from end to ', 'number', (value, count) =>
      is_text(value) ? last_units(value, count) : '',
    ),
    format_json_encode: get_json_encode_msg('text'),
  },
});

function is_absent(value: AuthorValue): value is null | undefined {
  // An empty text is not absent: it still goes through the formatter.
  return value == null;
}

type Operator = NonNullable<MessageSpec['fn']>;

/** A photo that is written as a text has ten million. */
const MOST_CHARACTERS = 30_000_000;

/** What replaces a letter may make a text a thousand times as long, and what splits that takes all room there is. */
function of_text(fn: Operator): Operator {
  // A plain function rather than an arrow, so that `this` of the call can be handed on to the
  // wrapped operator. Only the value on the left is measured, not the arguments, and a text of
  // exactly the limit still passes.
  return function (value, ...given) {
    if (!is_text(value) || value.length <= MOST_CHARACTERS) return fn.call(this, value, ...given);
    throw new OwnerError('Too long a text', {
      display: `Operators take texts of ${MOST_CHARACTERS.toLocaleString('en')} characters at most`,
    });
  };
}

function computes(
  description: MessageSpec['description'],
  fn: Operator,
  ret_ktype: MessageSpec['ret_ktype'] = 'text',
): MessageSpec {
  // Wrapping here puts the length check on an operator without its entry in the table having to
  // ask for it.
  return { description, section: 'Other Operators', ret_ktype, fn: of_text(fn) };
}

function takes(field_names: MessageSpec['field_names']) {
  // Meant to be spread next to `computes`, whose keys it doesn't touch.
  return { field_names, spot_data: 'SlidableAtom' };
}

function joins(description: string, arg_ktype: string, fn: Operator): MessageSpec {
  // The result is a text whatever the type of the argument, since `computes` gets no other return
  // type: "truncated to" takes a number and returns a text.
  return { ...computes(description, fn), arg_ktype };
}

/**
 * This map and `name_use` are constants initialised after the table. That works because the table
 * mentions `name_use` inside arrow functions, which run when a description is asked for.
 */
const uses = new Map([
  ['file', 'a file'],
  ['image', 'an image'],
]);
const name_use = (type: string) => uses.get(type) ?? '[invalid type]';
/**
 * Has to remain a function declaration, because the table passes it by value while it is being
 * built.
 */
function data_type(raw: AuthorValue): string {
  // Without an expression, or without a type set in it, the answer is "text".
  return raw?.[S.properties]?.data_type ?? 'text';
}

/**
 * The top domain is the last two labels: "mail.example.co.uk" gives "co.uk", and "example.com"
 * stays whole. A map finds no inherited names, which a plain object would.
 */
const email_parts = new Map<string, (alias: string, domain: string) => string>([
  ['alias', (alias) => alias],
  ['domain', (_, domain) => domain],
  ['top domain', (_, domain) => domain.split('.').slice(-2).join('.')],
]);

function extract_from_email(value: AuthorValue, properties: Properties): string | undefined {
  if (properties.text_type !== 'email' || !is_email(value)) return '';
  // The last at sign divides the address, so an earlier one would remain part of the alias.
  const at = value.lastIndexOf('@');
  const part = email_parts.get(properties.component_to_extract);
  // A component without an entry in the map gives undefined, while a value that is no email gives
  // an empty text above.
  return part?.(value.slice(0, at), value.slice(at + 1));
}

function show_separator(node: AuthorValue): string {
  const display = node?.property('separator')?.get_tree_display();
  if (!display) return '...';
  // Keeps the label short: five characters are shown whole, while "newline" becomes "newli…".
  return display.length > 5 ? ` (${display.slice(0, 5)}…)` : ` (${display})`;
}

function find_and_replace(value: AuthorValue, { find, use_regex, replace }: Properties): string {
  if (!is_filled(value)) return '';
  // This must precede the split below: splitting "abc" by an empty text would put the replacement
  // between its letters.
  if (is_blank(find)) return value;
  const replacement = cast_to_string(replace);
  // Splitting and joining replaces each occurrence and inserts the replacement literally, where
  // `String.replace` would expand "$&". Patterns go to `replace_matches`.
  return use_regex
    ? replace_matches(value, find, replacement)
    : value.split(cast_to_string(find)).join(replacement);
}
