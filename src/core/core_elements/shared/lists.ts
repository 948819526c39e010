import type { ElementInstance } from '@/core/element_instance';
import { dehydrate_tree_to_string_safe } from '@/db/hydrate';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { kestro_null, list_type } from '@/lang/ktype_ids';
import { or_throw } from '@/lib';
import { state_message } from './state_message';

type Messages = Record<string, MessageSpec>;

export const list_of = (item_type: string | null | undefined): string =>
  item_type ? list_type(item_type) : kestro_null;

export const state_value_helper_for_list = (element: GenericElement, state: string) =>
  state === 'list_data' ? list_of(element.get_static_property('group_type')) : undefined;

/**
 * Equal for equal items of a list: things are known by their ids, others by their value.
 */
export function key_of(item: AuthorValue): unknown {
  if (typeof item !== 'object' || item === null) return item;
  return typeof item._id === 'function' ? item._id() : dehydrate_tree_to_string_safe(item);
}

/**
 * Knows when a list that scrolls has to go back to its start: who sorts or filters it wants to see how it
 * begins. One that only grows, or asks for the present moment, stays where its reader is.
 */
export class ListBeginning {
  private query: string | undefined;
  private first: unknown;

  /** To be told of the items on show, and of what names their list. */
  is_another(query: string | undefined, [item]: readonly AuthorValue[]): boolean {
    const first = item && key_of(item);
    const is_another = this.query !== undefined && query !== this.query && first !== this.first;
    this.query = query;
    this.first = first;
    return is_another;
  }
}

/** Nothing until the list has begun to load. */
export const loading_message = state_message(
  ' is loading',
  'boolean',
  function (instance?: ElementInstance) {
    return instance?.state('loading') ?? this.ret_ktype_null();
  },
);

/** Adds the operator that gives the shown list; an empty one while there is none. */
export function add_list_data_message(
  messages: Messages,
  element: GenericElement,
  description?: string,
): void {
  const type = element.get_state_value('list_data');
  const item_type = type.inner()?.id();
  messages.get_list_data = state_message(
    description ?? `'s ${type.display()}`,
    type,
    (instance?: ElementInstance) => {
      const list = instance?.state('list_data');
      if (!list)
        return or_throw()
          .db_instance()
          .static_list(item_type ?? kestro_null, []);
      return item_type ? list.list_cast(item_type) : list;
    },
  );
}
