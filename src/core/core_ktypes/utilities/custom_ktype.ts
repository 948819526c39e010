import { rehydrate_tree } from '@/db/hydrate';
import { SampleObject } from '@/db/values/samples';
import type { KtypePlugin } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { kestro_null } from '@/lang/ktype_ids';
import type { CustomType } from '@/lang/types/CustomType';
import { get_special_fields } from '@/lang/types/special_types';
import { or_throw } from '@/lib';
import { error } from '@/logger';

/** What the special fields of these hold has no operators yet. */
const UNTYPED = new Set(['custom', 'json', 'not_indexed', 'long']);

/** A data type of things. So far its messages are its fields. */
export function create_custom_ktype(id: string, type: CustomType | null): KtypePlugin {
  const fields = type ? [...get_special_fields(type), ...type.fields()] : [];
  const messages = new Map(
    fields
      .filter((field) => !field.deleted() && !UNTYPED.has(field.ktype() ?? ''))
      .map((field): [string, MessageSpec] => [
        field.name(),
        {
          description: `'s ${field.display()}`,
          section: 'Data Fields',
          ret_ktype: field.ktype() ?? kestro_null,
          is_lookup: true,
        },
      ]),
  );
  return {
    custom_type: () => type,
    display: () => type?.display() ?? `[missing type: ${id}]`,
    get_message_names: () => [...messages.keys()],
    get_message: (name) => messages.get(name),
    equals: (a, b) => a?._id?.() === b?._id?.(),
    get_sample: () => new SampleObject(id),
    cast,
    storable: true,
    bindable: true,
  };
}

function cast(value: AuthorValue): AuthorValue {
  if (typeof value?.child === 'function') return value;
  const db = or_throw().db_instance();
  const thing = typeof value === 'string' ? rehydrate_tree(db, value) : null;
  if (typeof thing?.child !== 'function') return null;
  error('Got dehydrated object in cast; should probably be hydrated here', { val: value });
  return thing;
}
