import type { ElementInstance } from '@/core/element_instance';
import { make_buckets } from '@/db/in_memory/buckets';
import type { ListWrapper } from '@/db/values/ListWrapper';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { with_eval_node } from '@/lang/evaluation/eval_node_state';
import { or_throw } from '@/lib';

/** One section of a list. */
export interface Grouping {
  /** What its items have in common; "all" in a list without sections. */
  group: AuthorValue;
  listWrapper: ListWrapper | undefined;
  /** The row of the grouped data, which the section's header shows. */
  rawGrouping?: AuthorValue;
  /** Also a section without items has its header. */
  is_always_shown: boolean;
}

/** The loaded items of a section, and one more where there are more. */
export interface LoadedItems {
  children: AuthorValue[];
  atEnd: boolean;
}

const header_of = (list: ElementInstance): ElementInstance | undefined =>
  list.state('section_header_instance');

export function getGroupingInfo(list: ElementInstance) {
  const header = header_of(list);
  return {
    message: header?.get_static_property('message') as string | undefined,
    fn: header?.get_static_property('fn') as string | undefined,
    interval: header && evaluate_property(header, 'interval'),
  };
}

/** Reactive. */
export function find_groupings(list: ElementInstance): Grouping[] {
  const data: ListWrapper | undefined = list.state('list_data') ?? undefined;
  const { message, fn, interval } = getGroupingInfo(list);
  const header = header_of(list);
  const end = header && evaluate_property(header, 'end');
  const is_always_shown = end != null;
  if (!header || !message) return [{ group: 'all', listWrapper: data, is_always_shown }];

  const start = evaluate_property(header, 'start');
  const timezone_string = or_throw().current_timezone();
  const grouping = { message, fn, start, end, interval, timezone_string };
  const rows = data?.group_by({ groupings: [grouping], aggregations: [] }).all() ?? [];
  return rows.filter(Boolean).map((row) => {
    const group = row.data.grouping0;
    const constraints = getConstraints(group, fn, message, interval);
    return {
      group,
      // Items without a value have a section, too.
      listWrapper: with_eval_node(list.element, () => data?.filter(constraints, true)),
      rawGrouping: row,
      is_always_shown,
    };
  });
}

/** What the items of a section have in common. It ends where the grouping begins the next one. */
export function getConstraints(
  group: AuthorValue,
  fn: string | undefined,
  field: string,
  interval: AuthorValue,
) {
  if (!fn || fn === 'exact') return [{ constraint_type: 'equals', key: field, value: group }];
  const timezone_string = or_throw().current_timezone();
  const end = make_buckets({ fn, start: group, interval, timezone_string }).next_bucket(group);
  return [
    { constraint_type: 'gte', key: field, value: group },
    { constraint_type: 'less than', key: field, value: end },
  ];
}

/** Reactive; nothing while no items of the section were asked for. */
export function read_items(
  { listWrapper }: Grouping,
  count: number | undefined,
): LoadedItems | undefined {
  if (count === undefined) return undefined;
  const children = listWrapper?.get_children(0, count + 1) ?? [];
  return { children, atEnd: children.length <= count };
}
