/*
 * Groups a list of things into rows and names the type of those rows from the raw properties
 * alone. The label, the row type and the rows are all derived through `create_group_by_data`,
 * which keeps them in step with each other.
 */
import { create_group_by_data } from '@/core/core_ktypes/utilities/group_by_utilities';
import { get_group_by_ktype_id } from '@/db/query_utils';
import { checked_aggregations, checked_groupings } from '@/db/values/groupings';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { StoredJSON } from '@/lang/contracts/values';
import { S } from '@/lang/json/shrinks';
import { kestro_null, list_type } from '@/lang/ktype_ids';
import { type ListOperator, list_or_empty } from './list_operator';

/** One row for each group of things. */
export const group_by = (type: KtypeObject): ListOperator => ({
  description(node) {
    if (!node) return ':group by... ';
    // Only the groupings are read, so aggregations never show in the label. Two groupings shown as
    // A and B give ":grouped by A, B".
    const { groupings } = create_group_by_data(type.id(), {
      groupings: node.get_static_property('groupings'),
    });
    const fields = groupings.map(({ message }) =>
      type.get_message(message).description(undefined, true),
    );
    return `:grouped by ${fields.join(', ')}`;
  },
  section: 'Other Operators',
  // A function and not a fixed id, because the row type changes with the chosen groupings and
  // aggregations.
  ret_ktype: (raw) => row_type(type, raw),
  spot_data: 'SlidableAtom',
  should_include: !!type.plugin.bindable,
  field_names: { groupings: {}, aggregations: {} },
  fn: (list, _arg, properties) =>
    list_or_empty(list, type).group_by(create_group_by_data(type.id(), properties)),
});

/** Known before anything is evaluated, also where there is no database. A grouping that the type does not allow has no rows. */
function row_type(type: KtypeObject, raw: StoredJSON): string {
  // Any error on the way, not just a forbidden grouping, ends as a list of `kestro_null`, so
  // asking for the type doesn't throw.
  try {
    const id = type.id();
    const { groupings, aggregations } = create_group_by_data(id, raw?.[S.properties] ?? {});
    return list_type(
      get_group_by_ktype_id(
        id,
        checked_groupings(groupings, id),
        checked_aggregations(aggregations, id),
      ),
    );
  } catch {
    return list_type(kestro_null);
  }
}
