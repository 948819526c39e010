/*
 * Makes the type "list of X" from the type X. Showing, exporting and converting a list are done by
 * handing each item to the item type and joining or collecting the answers. The operators come
 * from separate builders that all receive the item type, and they are merged into one ordered
 * table on first request. Names and single operators are then read from that same table.
 */
import { combining_operators } from '@/core/core_ktypes/list_operators/combining';
import { figures } from '@/core/core_ktypes/list_operators/figures';
import { filtered } from '@/core/core_ktypes/list_operators/filtered';
import { group_by } from '@/core/core_ktypes/list_operators/group_by';
import type { ListOperator, ListOperators } from '@/core/core_ktypes/list_operators/list_operator';
import { mapped_operators } from '@/core/core_ktypes/list_operators/mapped';
import { ordering_operators } from '@/core/core_ktypes/list_operators/ordering';
import { approximate_count, reading_operators } from '@/core/core_ktypes/list_operators/reading';
import {
  format_as_text,
  items_of,
  join,
  join_texts,
} from '@/core/core_ktypes/list_operators/texts';
import { cached_aggregation, make_static, unique } from '@/core/core_ktypes/list_operators/whole';
import {
  array_to_static_list,
  cast_to_list,
  list_get_kestro_null,
} from '@/core/core_ktypes/utilities/list_utilities';
import { SampleList } from '@/db/values/samples';
import type { KtypeObject, KtypePlugin, KtypeProvider } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import * as ktypes from '@/lang/ktypes';
import { with_pause_tick } from '@/u/shared/incremental';

function create_list(item_id: string): KtypePlugin {
  const type = ktypes.get(item_id);
  // Many lists are named, by fields and casts, whose operators nobody asks for.
  let table: Map<string, MessageSpec> | undefined;
  const messages = () => {
    table ??= get_messages(type);
    return table;
  };
  return {
    display() {
      const item = type.display() ?? '';
      // A name ending in "s" takes "es": "text" gives "List of texts", "class" gives "List of
      // classes".
      return `List of ${item}${item.endsWith('s') ? 'es' : 's'}`;
    },
    get_message_names: () => [...messages().keys()],
    get_message: (name) => messages().get(name),
    is_list: true,
    inner: () => type,
    // Two lists do not count as equal, not even a list and itself.
    equals: () => false,
    get_sample: () => new SampleList(item_id),
    get_kestro_null: list_get_kestro_null,
    cast: (value) => cast_to_list(item_id, value),
    runmode_display: type.has_runmode_display()
      ? (value, context) => join_texts(value, (item) => type.runmode_display(item, context), ', ')
      : null,
    debugging_display: type.has_debugging_display()
      ? (value) => join_texts(value, (item) => type.debugging_display(item), ', ')
      : null,
    export_to_string: type.has_export_to_string()
      ? (value, options) => {
          // Without options the set is undefined, and a new Set made from undefined is empty, so
          // the first level starts with no types visited.
          const { visited_field_types } = options ?? {};
          // Each item goes its own way through the types that its fields lead to.
          const show = (item: unknown) =>
            type.export_to_string(item, {
              ...options,
              always_return_text: true,
              visited_field_types: new Set(visited_field_types),
            });
          return join_texts(value, show, ' , ');
        }
      : null,
    get_JS_object: (value) => items_of(value).map((item) => type.get_JS_object(item)),
    // Null and undefined give an empty list. The value has to be iterable, so an array or a Set
    // works, while an object that merely has a length throws a TypeError.
    JS_to_kestro: (value) =>
      array_to_static_list(
        item_id,
        [...((value ?? []) as Iterable<unknown>)].map(
          with_pause_tick((item: unknown) => type.JS_to_kestro(item), 10),
        ),
      ),
    storable: false,
    bindable: false,
  };
}

/**
 * The operators of lists whose items are of the type, in the order in which the editor offers them.
 * Between them stand those of the items themselves, which may take the name, and the place, of one
 * before them, and give theirs to one after them.
 */
export function get_messages(type: KtypeObject): Map<string, MessageSpec> {
  // Setting a name that a Map already holds replaces the operator but leaves it at its first
  // place. This is what the order of the calls below relies on: a later group wins the name, not
  // the position.
  const named = new Map<string, ListOperator>();
  const add = (operators: ListOperators) => {
    for (const [name, operator] of Object.entries(operators)) named.set(name, operator);
  };
  add(reading_operators(type));
  add({ join: join(type) });
  add(figures(type));
  // The item type's own operators enter here. Moving this call would change which side wins a
  // shared name.
  add(mapped_operators(type));
  add(combining_operators(type));
  add({ group_by: group_by(type), filtered: filtered(type) });
  add(ordering_operators(type));
  add({
    unique: unique(type),
    approximate_count: approximate_count(),
    cached_aggregation: cached_aggregation(type),
    format_as_text: format_as_text(),
    make_static: make_static(type),
  });
  return new Map(
    [...named].flatMap(([name, operator]) => {
      // The flag is taken off and does not reach the finished message; leaving it out means the
      // operator is included. An excluded operator has already replaced any earlier one of its
      // name, so that name is then missing altogether.
      const { should_include = true, ...spec } = operator;
      if (!should_include) return [];
      // The id is written to the copy made by the rest pattern just above, so the builder's own
      // record stays unchanged.
      if (!spec.compound_message)
        spec.documentation_id = `Documentation.Data.Messages.list.${name}`;
      return [[name, spec]];
    }),
  );
}

const list: KtypeProvider = { get: create_list, list: () => undefined, display: () => 'list' };
export default list;
