/*
 * Keeps literal items in a 'Static' query node, under one item type for the whole list. The type
 * comes from the caller or is guessed from the first item that is not null. Rehydration restores
 * the items from JSON and goes through the same constructor.
 */
import type { DB } from '@/db/db';
import { array_to_ids } from '@/db/db_utils';
import { dehydrate_tree, rehydrate_tree } from '@/db/hydrate';
import type { AuthorValue } from '@/lang/contracts/values';
import { list_type } from '@/lang/ktype_ids';
import { or_throw } from '@/lib';
import * as logger from '@/logger';
import { UnexpectedError } from '@/u/shared/errors';
import { incremental_json_parse } from '@/u/shared/incremental';
import { ListWrapper } from './ListWrapper';

/** A list of literal items. */
export class StaticList extends ListWrapper {
  constructor(items: AuthorValue[], db?: DB | null, ktype_id?: string | null) {
    const type = ktype_id ?? type_of_items(items);
    super(db ?? or_throw().db_instance(), {
      t: 'Static',
      data: array_to_ids(type, items),
      ktype_id: type,
    });
  }

  static override rehydrate(db: DB, payload: string): StaticList {
    const { data, ktype_id } = incremental_json_parse(payload);
    // `ktype_id` is the type of one item but `data` is the whole array, hence the wrapping in
    // list_type.
    const items = rehydrate_tree(db, data, ktype_id && list_type(ktype_id));
    return new StaticList(items, db, ktype_id);
  }

  static guess_ktype_id(value: AuthorValue): string | null {
    // Has to come first: reading `_type` from null would throw.
    if (value == null) return null;
    if (typeof value === 'string') return 'text';
    if (typeof value === 'number') return 'number';
    if (typeof value._type === 'function') return value._type();
    if (typeof value === 'boolean') return 'sys.bool';
    return value instanceof ListWrapper ? list_type(value.get_item_ktype_id()) : null;
  }
}

/**
 * [null, 3, 'a'] gives 'number', as later items are not looked at. An empty list, or one of nulls
 * only, gives 'null'.
 */
function type_of_items(items: AuthorValue[]): string {
  logger.info('StaticList created without ktype_id');
  const first = items.find((item) => item != null);
  if (first === undefined) return 'null';
  const ktype_id = StaticList.guess_ktype_id(first);
  if (ktype_id) return ktype_id;
  throw new UnexpectedError('could not guess ktype_id', { dehydrated: dehydrate_tree(items) });
}
