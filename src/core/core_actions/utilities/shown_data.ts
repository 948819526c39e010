/*
 * Builds maps from state keys to fresh values. The functions that do so find their element by the
 * action's element_id, starting from the element they are given, and return an empty map when
 * there is none. New data go under two keys: one for the message that asks the element for them,
 * one for its dehydrated form.
 */
import { ESTATE_PREFIX } from '@/constants/hydration';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { ElementParent, Message } from '@/lang/evaluation/state_keys';
import type { Action } from '@/lang/workflow/Action';

/* What the later actions of a run are to read of groups and lists once an action has changed them. */

type Refreshed = Record<string, AuthorValue>;
type Properties = Record<string, AuthorValue>;

const find = (
  { element_id }: Properties,
  element: ElementInstance | null | undefined,
): ElementInstance | null | undefined => element?.find_instance_by_id(element_id);

/**
 * The type id of the element is part of the key, so a reader must ask with the same element,
 * message and type to meet the value.
 */
const key_of = (target: ElementInstance, message: string) =>
  Message({ prev: target, message, prior_ktype_id: target.element.get_ktype_id() });

export function _get_data_to_refresh_for_group_actions(
  _action: Action,
  properties: Properties,
  element: ElementInstance | null | undefined,
  group_data: AuthorValue,
): Refreshed {
  const target = find(properties, element);
  if (!target) return {};
  // True only when the changed group is the direct parent: then what reads the parent's data needs
  // the new value too.
  const holds_the_workflow = element?.element.parent()?.id() === target.element_id();
  return {
    [key_of(target, 'get_group_data')]: group_data,
    [ESTATE_PREFIX + target.dehydrate()]: { group_data },
    ...(holds_the_workflow && { [ElementParent()]: group_data }),
  };
}

export function _get_data_to_refresh_for_repeating_group_actions(
  _action: Action,
  properties: Properties,
  element: ElementInstance | null | undefined,
  list_data: AuthorValue,
): Refreshed {
  const target = find(properties, element);
  if (!target) return {};
  return {
    [key_of(target, 'get_list_data')]: list_data,
    [ESTATE_PREFIX + target.dehydrate()]: { list_data },
  };
}

export function clear_rg_pagination_frozen_states(
  _action: Action,
  properties: Properties,
  element: ElementInstance | null | undefined,
): Refreshed {
  const target = find(properties, element);
  if (!target) return {};
  // A turn of the page can change all three answers, so null takes the place of each of them.
  return Object.fromEntries(
    ['is_last_page', 'is_first_page', 'page_number'].map((name) => [key_of(target, name), null]),
  );
}

/** A list that always shows the same number of items has nowhere to scroll to. */
export function is_fixed_rg(list: GenericElement): boolean {
  const is_set = (name: string) => !!list.get_static_property(name);
  // Outside this layout the style alone decides. Within it a table needs one fixed axis, and other
  // lists need both: fixed rows without fixed columns give false.
  if (!list.is_responsive_v1()) return list.get_static_property('layout_style') === 'limit_items';
  if (list.type() === 'Table') return is_set('fixed_number_repeating_axis');
  return is_set('fixed_rows') && is_set('fixed_columns');
}
