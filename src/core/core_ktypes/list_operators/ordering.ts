/*
 * Makes the operators that reorder a list: `sorted` and `ranked_by`. Sorting wraps the list in a
 * SortedList with sort specs, while ranking fetches the items and orders them here by numerical
 * distance to a target. Both draw on the type's fields, and types without fields can still be
 * sorted by the item itself. The remaining functions build the labels and read the numbers for
 * ranking.
 */
import { DYNAMIC_SORTING_FIELD, RANDOM_SORTING } from '@/constants/special_keys';
import { sorting_field_names } from '@/core/core_datasources/utilities/core_ds_field_names';
import { get_sorts_list } from '@/core/core_datasources/utilities/sorts_list';
import { array_to_static_list } from '@/core/core_ktypes/utilities/list_utilities';
import type { SortSpec } from '@/db/in_memory/sorting';
import { SortedList } from '@/db/values/SortedList';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import { list_type } from '@/lang/ktype_ids';
import {
  has_fields,
  is_list_value,
  type ListOperators,
  list_of,
  list_or_empty,
} from './list_operator';

type Properties = Record<string, AuthorValue>;

/** Operators that give the items in another order. */
export function ordering_operators(type: KtypeObject): ListOperators {
  const given = {
    section: 'Other Operators',
    ret_ktype: list_type(type.id()),
    spot_data: 'SlidableAtom',
  };
  // Used for the offered settings and again in `fn`, so the properties that arrive are the ones
  // the chosen branch reads.
  const by_field = has_fields(type);
  return {
    sorted: {
      ...given,
      description: (node) => `:sorted${sorted_by(type, node?.get_static_property('sort_field'))}`,
      should_include: by_field || type.can_sort(),
      field_names: by_field ? sorting_field_names : { random: {}, descending: { optional: true } },
      fn(value, _arg, properties) {
        // A plain array is accepted as well; anything else that is no list is sorted as an empty
        // one.
        const list = Array.isArray(value)
          ? array_to_static_list(type.id(), value)
          : list_or_empty(value, type);
        const sorts_list = by_field
          ? get_sorts_list({ ...properties, type_to_find: type.id() })
          : [by_itself(properties)];
        return new SortedList(list, { sorts_list });
      },
    },
    ranked_by: {
      ...given,
      description: ranked_description,
      should_include: by_field,
      field_names: { target_item: {}, method: {} },
      fn(list, _arg, { target_item, method }) {
        // Numbers are read through the messages of `type`, so a list with items of another type is
        // treated as empty.
        const is_ours = is_list_value(list) && list.get_item_ktype_id() === type.id();
        const items = is_ours ? list.all() : [];
        const figures = target_item ? figures_of(type, target_item) : undefined;
        // Without a target, or with one whose numbers can't be read, the items keep the order they
        // came in.
        return list_of(type, figures ? rank(type, items, figures, method === 'different') : items);
      },
    },
  };
}

/**
 * A random order takes precedence through `sort_field`; otherwise the field stays undefined and
 * `self` marks the item as its own sort value.
 */
const by_itself = ({ random, descending }: Properties): SortSpec => ({
  sort_field: random ? RANDOM_SORTING : undefined,
  descending,
  self: true,
});

function sorted_by(type: KtypeObject, field: AuthorValue): string {
  if (!field) return '';
  // The two special values are handled before any lookup by field name.
  if (field === DYNAMIC_SORTING_FIELD) return ' by dynamic field';
  if (field === RANDOM_SORTING) return ' randomly';
  // Custom fields come first, then attributes of an option set, and the type's own messages last.
  // A field without a display name is shown by its raw key.
  const stored = type.custom_type()?.field(field) ?? type.option_set()?.attribute(field);
  const name = stored ? stored.display() : type.get_message(field).description(undefined, true);
  return ` by ${name ?? field}`;
}

const ranking_words: Record<string, string> = {
  similar: ':ranked by numerical similarity to ',
  different: ':ranked by numerical difference from ',
};

function ranked_description(node?: AuthorValue): string {
  const method = node?.get_static_property('method');
  if (!method) return ':ranked by...';
  const target = node.property('target_item');
  // A method without words of its own falls back to ":ranked by ". While the target is missing,
  // the label reads ":ranked by numerical similarity to ...".
  return (
    (ranking_words[method] ?? ':ranked by ') + (target.exists() ? target.get_tree_display() : '...')
  );
}

type Figures = ReadonlyMap<string, AuthorValue>;

/** The numbers by which items are compared; nothing for a target that has none. */
function figures_of(type: KtypeObject, target: AuthorValue): Figures | undefined {
  const read = reader(type, target);
  if (!read) return undefined;
  const numeric = type.get_messages().filter((message) => message.ret_ktype().matches('number'));
  // The target is read once here, so ranking a long list doesn't read it again for each item.
  return new Map(numeric.map((message) => [message.name(), read(message.name())]));
}

/**
 * Gives a function that reads a field by name: through the option set for options, through `child`
 * for things. A value that is neither has no reader.
 */
function reader(type: KtypeObject, item: AuthorValue): ((name: string) => AuthorValue) | undefined {
  const options = type.option_set();
  if (options) return (name) => options.value(item).attr(name);
  return typeof item?.child === 'function' ? (name) => item.child(name).get() : undefined;
}

/** The nearest first. An item that lacks a number is infinitely far away. */
function rank(type: KtypeObject, items: AuthorValue[], target: Figures, farthest_first: boolean) {
  // Sums the squared differences over the target's numbers. With a target of 3 and 4, an item with
  // 0 and 0 scores 9 + 16 = 25. No root is taken, since it wouldn't change the order. Numbers are
  // not scaled, so a field with large values outweighs one with small ones.
  const distance = (item: AuthorValue): number => {
    const read = item == null ? undefined : reader(type, item);
    if (!read) return Number.POSITIVE_INFINITY;
    let sum = 0;
    for (const [name, wanted] of target) {
      const value = read(name) ?? null;
      if (value === null) return Number.POSITIVE_INFINITY;
      // A number missing on the target counts as 0, whereas one missing on the item has already
      // ended the loop.
      sum += (Number(wanted ?? 0) - value) ** 2;
    }
    return sum;
  };
  const direction = farthest_first ? -1 : 1;
  // Equal scores are tested first because infinity minus infinity is NaN, which gives no order.
  // Ties keep their earlier order, as the sort is stable. The score is computed once per item,
  // before sorting.
  return items
    .map((item) => ({ item, score: distance(item) }))
    .sort((a, b) => (a.score === b.score ? 0 : (a.score - b.score) * direction))
    .map(({ item }) => item);
}
