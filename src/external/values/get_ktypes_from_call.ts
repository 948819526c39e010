/*
 * Turns the type definitions found in an API's calls into plugins and writes them into the
 * `output` it is handed. Fields are normalised first: each gets a settled `ret_ktype` and, where
 * its type needs one, a function that converts the raw value after the call. The call's
 * `data_type` then decides between a stream plugin and a struct value.
 */
import { IGNORE_FIELD } from '@/constants/apiconnectorbase';
import { SECOND_MS } from '@/constants/time';
import type { KtypePlugin } from '@/lang/contracts/ktype';
import type { StreamProcessorDef } from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { to_object } from '@/u/shared/k_object';
import { APIStreamKtypePlugin } from '../streams/APIStreamKtypePlugin';
import { APIConnectorStructValue } from './APIConnectorStructValue';
import type { ExternalField, ExternalFields } from './ExternalValue';

/** As far as an API's definition tells of data types. */
interface CallsWithTypes {
  calls?: Record<
    string,
    {
      name?: string;
      data_type?: string | null;
      types?: Record<string, { caption?: string; fields?: ExternalFields } | undefined>;
    }
  >;
}

/** Adds to `output` the data types of what the calls give. The definition stays as it is. */
export function get_ktypes_from_call(
  _name: string,
  { calls = {} }: CallsWithTypes,
  output: Record<string, KtypePlugin>,
  key_prefix?: string,
): void {
  for (const call of Object.values(calls)) {
    for (const [name, type = {}] of Object.entries(call.types ?? {})) {
      const fields = normalised(type.fields);
      // Names are shared by all calls, so a later call that has a type of the same name replaces
      // the earlier one.
      output[name] =
        call.data_type === 'stream'
          ? new APIStreamKtypePlugin({ ...type, fields } as StreamProcessorDef, call)
          : new APIConnectorStructValue(type.caption ?? '', fields, { storable: true }, key_prefix);
    }
  }
}

/** Definitions know a type of field that no value has: moments that are told in seconds. */
const IN_SECONDS = new Map([
  ['date_unix', 'date'],
  ['list.date_unix', 'list.date'],
]);

const normalised = (fields: ExternalFields = {}): ExternalFields =>
  to_object(
    Object.entries(fields).flatMap(([name, field]) => {
      const told = field.ret_ktype ?? field.ret_value;
      if (!told || told === IGNORE_FIELD) return [];
      const ret_ktype = IN_SECONDS.get(told) ?? told;
      // A conversion that the field brings itself wins, and then nothing here turns seconds into
      // milliseconds. `told` is asked, not `ret_ktype`, because the latter no longer shows that
      // the moment was in seconds.
      const post_call_processing =
        field.post_call_processing ?? conversion(ret_ktype, IN_SECONDS.has(told));
      return [[name, { ...field, ret_ktype, post_call_processing }]];
    }),
  );

function conversion(
  ktype_id: string,
  is_in_seconds: boolean,
): ExternalField['post_call_processing'] {
  // A `date_unix` of 1000 becomes 1,000,000 ms. A plain `date` is taken for seconds when its
  // number is written with fewer than ten characters: 999999999 is multiplied, 1000000000 stays as
  // it is.
  const to_date = (value: AuthorValue) =>
    ktypes.get('date').cast(is_in_seconds || tells_seconds(value) ? in_milliseconds(value) : value);
  if (ktype_id === 'date') return to_date;
  // A missing list stays null or undefined instead of failing.
  if (ktype_id === 'list.date') return (value) => value?.map(to_date) ?? value;
  if (ktype_id === 'geographic_address') return (value) => ktypes.get(ktype_id).cast(value);
  return undefined;
}

/** Nobody tells moments of 1970 in milliseconds. */
const tells_seconds = (value: AuthorValue): boolean =>
  typeof value === 'number' && String(value).length < 10;
const in_milliseconds = (value: AuthorValue) =>
  typeof value === 'number' ? value * SECOND_MS : value;
