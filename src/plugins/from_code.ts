import { guess_type } from '@/core/core_ktypes/utilities/guess_type';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_list, kestro_null, list_element_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { owner_error } from '@/logger';
import { type DeclaredType, get_ktype, is_any_list, type Owner } from './fields';
import { get_original, is_public_thing } from './public_values';

/** A value that can be stored, or nothing when it was refused, which the app's owner has been told. */
type Converted = { value: AuthorValue } | undefined;

/**
 * Turns what plugin code hands over into a value of the declared type. A value that the type can't
 * take is none at all: stored as an empty one it would wipe out what is there.
 */
export function convert_from_js_to_kestro(
  given: AuthorValue,
  owner: Owner,
  declared: string | null | undefined,
  is_a_list = false,
): Converted {
  if (given == null) return { value: null };
  const type = get_ktype(owner, declared, is_a_list);
  if (!is_any_list(type) && !(typeof type === 'string' && is_list(type))) {
    return convert(given, owner, type);
  }
  if (!Array.isArray(given)) {
    owner_error('Trying to send an invalid array to Kestro', {
      array_sent: given,
      element_instance: owner,
    });
    return undefined;
  }
  const item_type = is_any_list(type) ? ktypes.any : list_element_type(type as string);
  const converted = given.map((item) => convert(item, owner, item_type));
  if (converted.includes(undefined)) return undefined;
  const items = converted.map((item) => item?.value);
  return { value: is_any_list(type) ? list_of_any(items) : items };
}

/** The first item tells the type of all. */
function list_of_any(items: AuthorValue[]): AuthorValue {
  const type = guess_type(items.find((item) => item !== null)) ?? kestro_null;
  return or_throw().db_instance().static_list(type, items);
}

function convert(given: AuthorValue, owner: Owner, declared: DeclaredType): Converted {
  if (given == null) return { value: null };
  if (is_public_thing(given)) return { value: get_original(given) };
  const type = typeof declared === 'function' ? guess_type(given) : declared;
  const known = type ? ktypes.get(type) : undefined;
  if (known?.can_JS_to_kestro()) {
    const value = known.JS_to_kestro(given) ?? null;
    // An empty text stands for no thing and no option.
    if (value !== null || given === '' || known.id() === 'null') return { value };
  }
  owner_error('Trying to convert an invalid object to Kestro', {
    object_sent: given,
    element_instance: owner,
  });
  return undefined;
}
