import { is_k_location } from '@/geolocation/k_location';
import type { AuthorValue } from '@/lang/contracts/values';
import { list_type } from '@/lang/ktype_ids';

const is_time = (value: AuthorValue): boolean =>
  typeof (value?.getTime ?? value?.toDate) === 'function';

/** The data type that a value shows by itself: one of the runtime, or a plain one of plugin code. */
export function guess_type(value: AuthorValue): string | undefined {
  if (value == null) return undefined;
  if (typeof value._type === 'function') return value._type();
  if (typeof value.get_item_ktype_id === 'function') return list_type(value.get_item_ktype_id());
  if (is_time(value)) return 'date';
  if (is_k_location(value)) return 'geographic_address';
  if (Array.isArray(value)) {
    if (typeof value[0] === 'number') return 'number_range';
    return is_time(value[0]) ? 'date_range' : undefined;
  }
  return of_plain_values.get(typeof value);
}

const of_plain_values = new Map([
  ['string', 'text'],
  ['number', 'number'],
  ['boolean', 'boolean'],
]);
