import { HYDRATE_STRING } from '@/constants/hydration';
import type { DB } from '@/db/db';
import { dehydrate_tree, rehydrate } from '@/db/hydrate';
import type { AuthorValue } from '@/lang/contracts/values';
import { incremental_json_parse } from '@/u/shared/incremental';
import { ListWrapper } from './ListWrapper';

/** An operator or field of the type `ktype_id`, as it is applied to each item. */
export interface TransformData {
  ktype_id: string;
  message: string;
  properties?: AuthorValue;
  /** The stored expression of the operator. */
  _raw?: AuthorValue;
  arg?: AuthorValue;
}

/** What an operator gives for each item of a list. */
export class TransformList extends ListWrapper {
  constructor(list: ListWrapper, transform: TransformData) {
    const { ktype_id, message, properties, _raw, arg } = transform;
    super(list.db, {
      t: 'Transform',
      prev: list.query,
      ktype_id,
      message,
      properties: dehydrate_tree(properties),
      ...typed_texts(properties),
      _raw,
      // A query is plain data, whatever the operator was given.
      arg: dehydrate_tree(arg),
    });
  }

  static override rehydrate(db: DB, payload: string): ListWrapper {
    const { source_list, transform_data } = incremental_json_parse(payload);
    return new TransformList(rehydrate(db, source_list), transform_data);
  }
}

/**
 * Nobody knows the types of properties. A text in which somebody typed what begins a reference is
 * named, so that it stays a text.
 */
function typed_texts(properties: AuthorValue): { texts?: string[] } {
  const texts = Object.keys(properties ?? {}).filter((name) => {
    const value = properties[name];
    return typeof value === 'string' && value.startsWith(HYDRATE_STRING);
  });
  return texts.length ? { texts } : {};
}
