/*
 * Builds, recognises and takes apart type ids, which are plain text with the kind as a prefix.
 * Builders, predicates and extractors share the same prefix constants, so a change to one of these
 * changes all three together, and ids already stored would no longer match.
 */
import { STATIC_TYPE_PREFIX } from '@/constants/app_json';
import * as logger from '@/logger';

type Id = string | null | undefined;

/**
 * The dot belongs to the prefix: it keeps 'list' itself from passing as a list, and inner cuts it
 * off too.
 */
const LIST = 'list.';
const CUSTOM = 'custom.';
const API = 'api.';
const OPTION = 'option.';

/** The id of the null type. */
export const kestro_null = 'null';

export const list_type = (element_id: string) => LIST + element_id;
export const custom_type = (name: string) => CUSTOM + name;
/**
 * Static types nest inside custom ones, so custom_type_name leaves their second prefix in place.
 */
export const static_type = (name: string) => CUSTOM + STATIC_TYPE_PREFIX + name;
export const api_type = (inner: string) => API + inner;
export const option_set_type = (name: string) => OPTION + name;

export const is_list = (id: Id) => !!id?.startsWith(LIST);
/** True for static types too, but not for "user", the one custom type without the prefix. */
export const is_custom_type = (id: Id) => !!id?.startsWith(CUSTOM);
export const is_static_type = (id: Id) => !!id?.startsWith(CUSTOM + STATIC_TYPE_PREFIX);
export const is_api_type = (id: Id) => !!id?.startsWith(API);
export const is_option_set = (id: Id) => !!id?.startsWith(OPTION);

export const list_element_type = (id: string) => inner(id, LIST, 'list');
export const custom_type_name = (id: string) => (id === 'user' ? id : inner(id, CUSTOM, 'custom'));
export const api_type_inner = (id: string) => inner(id, API, 'api');
export const option_set_name = (id: string) => inner(id, OPTION, 'option_set');

/**
 * Cuts by the prefix's length even when the id has another prefix, so the result is then
 * meaningful only by chance; callers should test the kind first.
 */
function inner(id: string, prefix: string, kind: string): string {
  if (!id.startsWith(prefix)) {
    logger.warn('ktype_ids assertion failure!', { function: kind, ktype_id: id });
  }
  return id.slice(prefix.length);
}
