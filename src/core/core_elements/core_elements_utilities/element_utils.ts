import { STATE_NOT_READY } from '@/constants/elements';
import { types_for_next } from '@/core/core_elements/shared/inputs/record';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';
import { MakeKey, misses_something, throw_not_ready } from '@/u/shared/async/k_async';
import * as k_object from '@/u/shared/k_object';
import { has_sought, read_data_source } from './sought_data';

/** From this runtime version on, data given by a workflow lies beside the group's own. */
const VERSION_OVERRIDES = 29;

const RESETS = ['reset_input', 'reset_group', 'clear_list'];

/**
 * Only the direct children: a group among them passes it on. They are told whether the container
 * now shows another thing: what somebody types in it at this moment was meant for the last one. Inputs are
 * spared in which he types for the next already.
 */
export function reset_inputs_and_groups(
  instance: ElementInstance,
  is_for_another = false,
  last?: AuthorValue,
): void {
  for (const message of RESETS) {
    for (const child of instance.current_children) {
      if (last !== undefined && types_for_next(child, last)) continue;
      if (!child.get_messages().includes(message)) continue;
      child.message(message, is_for_another, last);
    }
  }
}

const OVERRIDDEN = 'datasource_changed_by_workflow_action';
const overrides_data = () => or_throw().kestro_version() >= VERSION_OVERRIDES;

const own_data = (instance: ElementInstance): AuthorValue => {
  const { default_group_data } = instance.element.E;
  return default_group_data ? default_group_data() : (read_data_source(instance) ?? null);
};

/**
 * A container has its own group data, until a workflow displays other data in it. Whenever the data
 * becomes another, what the user did to the inputs inside is undone.
 */
export function register_group_data(instance: ElementInstance): void {
  if (!follows_group_data(instance.element)) return;
  if (overrides_data()) follow_data(instance);
  else replace_data(instance);
}

/** Most groups only hold elements. Such a one has no data until a workflow gives it some. */
export const follows_group_data = (element: GenericElement): boolean =>
  !!element.E.default_group_data ||
  element.get_precomputed().data_source != null ||
  !overrides_data();

export const read_group_data = (instance: ElementInstance): AuthorValue => {
  if (!instance.run_mode()) return undefined;
  return instance.state(OVERRIDDEN) && !has_sought(instance)
    ? instance.state('overridden_group_data')
    : when_ready(own_data(instance));
};

/** What all containers with group data answer to workflows. */
export const group_data_answers = {
  reset_group(instance: ElementInstance, is_for_another?: boolean, last?: AuthorValue): void {
    if (!overrides_data()) return;
    instance.state(OVERRIDDEN, false);
    reset_inputs_and_groups(instance, is_for_another, last);
  },
  set_group_data(instance: ElementInstance, value: AuthorValue): void {
    if (!overrides_data()) return;
    follow_data(instance);
    instance.state('overridden_group_data', value ?? null);
    instance.state(OVERRIDDEN, true);
  },
};

const following = new WeakSet<ElementInstance>();

function follow_data(instance: ElementInstance): void {
  if (following.has(instance)) return;
  following.add(instance);
  instance.autorun(reset_when_another(instance));
}

/** In apps of older versions, data given by a workflow takes the place of the group's own. */
function replace_data(instance: ElementInstance): void {
  const reset_on_change = reset_when_another(instance);
  const refresh = () => {
    if (instance.state(OVERRIDDEN)) return;
    instance.state('group_data', () => when_ready(own_data(instance)));
  };
  instance.autorun(refresh);
  instance.autorun(reset_on_change);
  instance.on_message('reset_group', (is_for_another, last) => {
    instance.state(OVERRIDDEN, false);
    refresh();
    reset_inputs_and_groups(instance, is_for_another, last);
  });
  instance.on_message('set_group_data', (value) => {
    instance.state(OVERRIDDEN, true);
    instance.state('overridden_group_data', value ?? null);
    instance.state('group_data', read_group_data);
    if (value !== STATE_NOT_READY) reset_on_change();
  });
}

/** Whoever reads data that is still to come waits, and reads again when its source changes. */
function when_ready(value: AuthorValue): AuthorValue {
  if (value === STATE_NOT_READY) throw_not_ready(MakeKey(null, 'group data'), false);
  return value;
}

/** The first data reset nothing: what somebody has typed before they came was meant for them. */
function reset_when_another(instance: ElementInstance): () => void {
  let last: AuthorValue;
  return () => {
    const value = instance.state('group_data') ?? null;
    if (misses_something()) return;
    const before = last;
    last = value;
    if (before === undefined || k_object.compare(value, before)) return;
    reset_inputs_and_groups(instance, before !== null, before);
  };
}

/** Tells the place of the element in the order in which the keyboard goes through a web page. */
export function register_tab_index_listener(
  instance: ElementInstance,
  callback: (tab_index: AuthorValue) => void,
): void {
  instance.autorun(() => {
    const tab_index = instance.state('tab_index') ?? null;
    if (tab_index !== null) callback(tab_index);
  });
}
