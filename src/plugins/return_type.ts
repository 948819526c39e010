/*
 * Builds the type of a server action's result from the fields its author declared. The fields are
 * put in order, each is resolved to a type id, and the whole definition is encoded into the id of
 * a struct type, so the id alone describes the record. Without fields the result is the null type.
 */
import { ANY_THING } from '@/core/core_ktypes/types/any_thing';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { PluginActionRecord } from '@/lang/contracts/plugin_definition';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import type { Action } from '@/lang/workflow/Action';
import { base64 } from '@/u/client/buffer';
import { get_ktype, is_any_list } from './fields';

/** The type of what a server action gives: a record whose fields its author has named, or nothing. */
export function return_ktype(
  action: Action,
  record: Pick<PluginActionRecord, 'return_ktype' | 'return_value'>,
): KtypeObject {
  const fields = Object.values(record.return_ktype ?? record.return_value ?? {});
  if (!fields.length) return ktypes.get(kestro_null);
  // A field without a rank counts by its position: ranks none, 5, none become 0, 5, 2, so the
  // third field comes before the second.
  const in_order = fields
    .map((field, position) => ({ field, rank: field.rank ?? position }))
    .sort((a, b) => a.rank - b.rank);
  const definition = Object.fromEntries(
    in_order.map(({ field: { name, caption, value, is_list } }) => {
      const type = get_ktype(action, value, is_list);
      // Lists of anything and types that are not plain ids are both entered as ANY_THING.
      const id = typeof type === 'string' && !is_any_list(type) ? type : ANY_THING;
      return [name, [caption, id, true]];
    }),
  );
  return ktypes.get(`struct.${base64(JSON.stringify({ definition, caption: action.display() }))}`);
}
