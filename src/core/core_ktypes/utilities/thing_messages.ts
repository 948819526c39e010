/*
 * Builds the table of operators that an expression can apply to a thing, for the type whose id is
 * given. Small helpers make the entries: plain fields carry no function and count as lookups,
 * while tests return a yes or no. Nearly everything must cope with a thing that is null or doesn't
 * exist, and each entry settles for itself what it gives then.
 */
import { HYDRATE_STRING } from '@/constants/hydration';
import { get_data_to_send } from '@/core/core_elements/shared/slugs';
import * as server from '@/db/postgres_constraints';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { equals, not_equals } from './common_messages';
import { is_slug_valid } from './slug_utilities';

/** Whether both are the same thing, or neither is one. */
export const same_thing = (a: AuthorValue, b: AuthorValue): boolean => id_of(a) === id_of(b);

/**
 * Takes the id from the thing itself, or else from a string that the value holds, without its
 * hydration marker. Anything else gives undefined, which is why two values that are no things
 * compare as equal.
 */
function id_of(value: AuthorValue): string | undefined {
  if (typeof value?._id === 'function') return value._id();
  const held = typeof value?.get === 'function' ? value.get() : undefined;
  return typeof held === 'string' ? held.replace(HYDRATE_STRING, '') : undefined;
}

const exists = (value: AuthorValue): boolean => !!value?.exists();

/**
 * The entries _id and id_link spread this and then turn is_lookup off, because they compute their
 * value with a function.
 */
const field = (description: string, ret_ktype: string): MessageSpec => ({
  description,
  section: 'Data Fields',
  ret_ktype,
  is_lookup: true,
});
const test = (description: string, fn: MessageSpec['fn']): MessageSpec => ({
  description,
  section: 'Other Operators',
  ret_ktype: 'sys.bool',
  fn,
});
/** Asks of a thing that is not there, it gives nothing. */
const slug_test = (description: string, is_wanted: boolean): MessageSpec => ({
  ...test(description, (value, slug) => {
    // Without this, a missing thing would reach _type(). It also means that the two slug operators
    // aren't strict opposites: both give undefined here.
    if (!exists(value)) return undefined;
    const { appname, app_version } = or_throw();
    return is_slug_valid(appname(), app_version(), value._type(), slug, value) === is_wanted;
  }),
  arg_ktype: 'text',
});

/** The operators that all types of things have. */
export const generate_shared_messages = (id: string): Record<string, MessageSpec> => ({
  'Created By': field("'s Creator", 'user'),
  Slug: field("'s Slug", 'text'),
  equals: equals(id, same_thing),
  not_equals: not_equals(id, same_thing),
  is_empty: {
    ...test(' is empty', (value) => !exists(value)),
    build_pg_constraint: server.is_empty,
  },
  is_not_empty: {
    ...test(' is not empty', exists),
    build_pg_constraint: server.is_not_empty,
  },
  slug_can_be: slug_test(' can have the slug value ', true),
  slug_cannot_be: slug_test(' cannot have the slug value ', false),
  'Created Date': { ...field("'s Creation Date", 'date'), privacy_condition_okay: false },
  'Modified Date': { ...field("'s Modified Date", 'date'), privacy_condition_okay: false },
  _id: {
    ...field("'s unique id", 'text'),
    is_lookup: false,
    public_for_plugins: true,
    fn: (value) => (exists(value) ? value._id() : ''),
  },
  id_link: {
    ...field("'s link", 'text'),
    is_lookup: false,
    field_names: { element_id: {} },
    spot_data: 'SlidableAtom',
    // Written as a method, not an arrow function, because it needs the message itself as "this"
    // for the null of its return type.
    fn(value, _arg, { element_id }) {
      return page_address(element_id, value) ?? this.ret_ktype_null();
    },
  },
  convert_to_list: {
    description: ':converted to list',
    section: 'Other Operators',
    ret_ktype: list_type(id),
    // A value that casts to nothing becomes an empty list, not a list with an empty entry.
    fn(value) {
      const thing = ktypes.get(id).cast(value);
      return or_throw()
        .db_instance()
        .static_list(id, thing ? [thing] : []);
    },
  },
});

/** Of the page that shows the thing. */
function page_address(page_id: string, thing: AuthorValue): string | undefined {
  // Each missing part, be it the thing, its id, the page or the page's name, ends in undefined,
  // which id_link turns into its null.
  if (!thing?._id?.()) return undefined;
  const { app, location } = or_throw();
  const page: AuthorValue = app().element(page_id);
  const name = page?.exists() && page.name?.();
  if (!name) return undefined;
  const segment = get_data_to_send(thing, page.get_static_property('readable_field'));
  return `${location.get_page_url(name)}/${segment}`;
}
