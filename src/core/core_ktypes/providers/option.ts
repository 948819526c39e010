/*
 * Turns an option set into a type whose values are option ids, held as plain text. The operators
 * are the fixed ones, such as display and comparison, plus one for each attribute of the set.
 * Conversion from outside goes by the displayed text and conversion to outside returns it, while
 * casting works on ids. Most of the methods go back to the option set on each call, so they show
 * its present content.
 */
import {
  equals,
  is_empty,
  is_not_empty,
  not_equals,
} from '@/core/core_ktypes/utilities/common_messages';
import { delete_marked } from '@/core/core_ktypes/utilities/deletion';
import {
  build_is_contained_by_list,
  build_is_not_contained_by_list,
} from '@/core/core_ktypes/utilities/list_utilities';
import type { KtypePlugin, KtypeProvider } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { kestro_null, list_type, option_set_type } from '@/lang/ktype_ids';
import type { OptionAttribute } from '@/lang/option_sets/OptionAttribute';
import type { OptionSet } from '@/lang/option_sets/OptionSet';
import { or_throw } from '@/lib';
import { UnexpectedError } from '@/u/shared/errors';
import { is_blank, own } from '@/u/shared/k_object';
import { get_safe_id } from './option_utilities';

function create_option_set(name: string): KtypePlugin {
  const option_set = or_throw().app().option_set(name);
  if (option_set) return _create_option_set_ktype(option_set_type(name), option_set);
  throw new UnexpectedError('custom option set created without id.');
}

/** The type of a set's options. An option is the text by which stored data know it. */
export function _create_option_set_ktype(id: string, option_set: OptionSet): KtypePlugin {
  // Null and undefined are looked up as an empty text, so callers always hand the set a value it
  // can search for.
  const find = (option: AuthorValue) => option_set.value(option ?? '');
  const of_display = (text: AuthorValue): string | null => {
    if (typeof text !== 'string' || text === '') return null;
    // The match is exact, upper and lower case included. Deleted options are passed over, and if
    // two options show the same text, the first one wins.
    const named = option_set.values().find((one) => one.display() === text && !one.deleted());
    return named?.id() ?? null;
  };
  // An id that the set knows is returned as it is. Other text goes through get_safe_id along with
  // the reserved values, and what is not text gives null.
  const cast = (value: AuthorValue): string | null => {
    if (typeof value !== 'string') return null;
    return find(value).exists()
      ? value
      : get_safe_id(value, { reserved: option_set.reserved_values() });
  };
  // Display is taken out of the fixed messages so that it can be named first, ahead of the
  // attributes; the others follow after them.
  const { display, ...operators } = fixed_messages(id, option_set, cast);

  return {
    get_message_names: () => [
      'display',
      ...option_set
        .attributes()
        .filter((attribute) => !attribute.deleted())
        .map((attribute) => attribute.name()),
      ...Object.keys(operators),
    ],
    // A fixed operator is found before an attribute of the same name. An attribute marked as
    // deleted is left out of the names above but is still looked up here.
    get_message: (name) =>
      name === 'display'
        ? display
        : (own(operators, name) ?? attribute_message(option_set, option_set.attribute(name))),
    display: () => option_set.display(),
    option_set: () => option_set,
    is_option_set: true,
    storable: true,
    bindable: false,
    equals: (a, b) => a === b,
    cast,
    from_human: of_display,
    JS_to_kestro: of_display,
    // The counterpart of JS_to_kestro: code outside sees the displayed text, not the id. An empty
    // text or another kind of value gives null.
    get_JS_object: (value) =>
      typeof value === 'string' && value !== '' ? find(value).display() : null,
    // Options are shown by their operator "display".
    runmode_display: null,
    export_to_string: (value, options) =>
      options?.option_show_if_deleted && find(value).deleted()
        ? '(deleted option)'
        : find(value).display(),
    // The three outcomes keep apart what looks alike to an author: no option gives an empty text,
    // a deleted one is named as deleted, and an id without a display is reported as invalid
    // together with the set's name.
    debugging_display(value) {
      const option = cast(value);
      if (!option) return '';
      const known = find(option);
      if (known.deleted()) return `(Deleted Option with ID: "${option}")`;
      const invalid = `(Option with invalid id "${option}" for option set "${option_set.display()}")`;
      return known.display() ?? invalid;
    },
    // The first option serves as the sample, and a set without options gives null.
    get_sample: () => option_set.values()[0]?.name() ?? null,
    get_kestro_null: () => null,
  };
}

function fixed_messages(id: string, option_set: OptionSet, cast: (value: AuthorValue) => unknown) {
  return {
    display: {
      description: "'s Display",
      section: 'Attributes',
      ret_ktype: 'text',
      public_for_plugins: true,
      // No value, or an option without a display, gives an empty text, so joining or comparing the
      // result meets no null.
      fn: (value) => (value && option_set.value(value).display()) || '',
    },
    equals: equals(id),
    not_equals: not_equals(id),
    is_empty: is_empty(),
    is_not_empty: is_not_empty(),
    defaulting_to: {
      description: ':defaulting to ',
      section: 'Operators',
      ret_ktype: id,
      arg_ktype: id,
      // The default is returned as given, without a cast.
      fn: (value, arg) => (is_blank(value) ? arg : value),
    },
    is_contained_by_list: build_is_contained_by_list(id),
    is_not_contained_by_list: build_is_not_contained_by_list(id),
    convert_to_list: {
      description: ':converted to list',
      section: 'Operators',
      ret_ktype: list_type(id),
      // A value that casts to null gives an empty list and not a list with one empty item.
      fn(value) {
        const option = cast(value);
        return or_throw()
          .db_instance()
          .static_list(id, option ? [option] : []);
      },
    },
  } satisfies Record<string, MessageSpec>;
}

const attribute_message = (option_set: OptionSet, attribute: OptionAttribute): MessageSpec => ({
  // A function, so a renamed attribute shows its new name; the internal name is used if it has no
  // display.
  description: () => `'s ${attribute.display() ?? attribute.name()}`,
  section: 'Attributes',
  ret_ktype: attribute.ktype() ?? kestro_null,
  public_for_plugins: true,
  fn(value) {
    const type = this.ret_ktype();
    // A missing attribute value is made null here, so the checks below need to tell only null from
    // the rest. A stored 0 or false counts as a value.
    const stored = value ? (option_set.value(value).attr(attribute.name()) ?? null) : null;
    const item_type = type.inner();
    // Only list types have an inner type. For those, a missing value becomes an empty list.
    if (item_type)
      return or_throw()
        .db_instance()
        .static_list(item_type.id(), stored ?? []);
    // A single value is cast to the attribute's type, so a weight of 5 comes out as a number; a
    // missing one gives that type's own null.
    return stored === null ? this.ret_ktype_null() : type.cast(stored);
  },
  delete_cb: () => delete_marked('attribute', attribute),
});

/** The fixed choices that the app's author made. */
const option: KtypeProvider = {
  get: create_option_set,
  list: () =>
    or_throw()
      .app()
      .option_sets(undefined, true)
      .map((option_set) => option_set.name()),
  display: () => 'option set',
};
export default option;
