import { STATE_NOT_READY } from '@/constants/elements';
import type { ElementInstance } from '@/core/element_instance';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { MakeKey, throw_not_ready } from '@/u/shared/async/k_async';
import * as k_object from '@/u/shared/k_object';

/** From this runtime version on, data given by a workflow lies beside the group's own. */
const VERSION_OVERRIDES = 29;

const RESETS = ['reset_input', 'reset_group', 'clear_list'];

/**
 * Only the direct children: a group among them passes it on. They are told whether the container
 * now shows another thing: what somebody types in it at this moment was meant for the last one.
 */
export function reset_inputs_and_groups(instance: ElementInstance, is_for_another = false): void {
  for (const message of RESETS) {
    for (const child of instance.current_children) {
      if (child.get_messages().includes(message)) child.message(message, is_for_another);
    }
  }
}

/**
 * Gives a container its group data: its own, until a workflow displays other data in it. Whenever
 * the data becomes another, what the user did to the inputs inside is undone.
 */
export function register_group_data(
  definition: ElementDefinition,
  instance: ElementInstance,
): void {
  const own_data = () =>
    definition.default_group_data
      ? definition.default_group_data()
      : (evaluate_property(instance, 'data_source') ?? null);
  const reset_on_change = reset_when_another(instance);
  const begin = or_throw().kestro_version() >= VERSION_OVERRIDES ? override_data : replace_data;
  begin(instance, own_data, reset_on_change);
}

type Begin = (
  instance: ElementInstance,
  own_data: () => AuthorValue,
  reset_on_change: () => void,
) => void;

const OVERRIDDEN = 'datasource_changed_by_workflow_action';

const override_data: Begin = (instance, own_data, reset_on_change) => {
  instance.state('group_data', () =>
    instance.state(OVERRIDDEN) ? instance.state('overridden_group_data') : when_ready(own_data()),
  );
  let is_followed = false;
  const follow = () => {
    if (!is_followed) instance.autorun(reset_on_change);
    is_followed = true;
  };
  if (!is_never_given(instance)) follow();
  instance.on_message('reset_group', (is_for_another) => {
    instance.state(OVERRIDDEN, false);
    reset_inputs_and_groups(instance, is_for_another);
  });
  instance.on_message('set_group_data', (value) => {
    follow();
    instance.state('overridden_group_data', value ?? null);
    instance.state(OVERRIDDEN, true);
  });
};

/** Most groups only hold elements. Such a one has no data until a workflow gives it some. */
const is_never_given = ({ element }: ElementInstance): boolean =>
  !element.E.default_group_data && (element.get_precomputed().data_source ?? null) === null;

const replace_data: Begin = (instance, own_data, reset_on_change) => {
  const refresh = () => {
    if (!instance.state(OVERRIDDEN)) instance.state('group_data', () => when_ready(own_data()));
  };
  instance.autorun(refresh);
  instance.autorun(reset_on_change);
  instance.on_message('reset_group', (is_for_another) => {
    instance.state(OVERRIDDEN, false);
    refresh();
    reset_inputs_and_groups(instance, is_for_another);
  });
  instance.on_message('set_group_data', (value) => {
    instance.state(OVERRIDDEN, true);
    instance.state('group_data', value ?? null);
    if (value !== STATE_NOT_READY) reset_on_change();
  });
};

/** Whoever reads data that is still to come waits, and reads again when its source changes. */
function when_ready(value: AuthorValue): AuthorValue {
  if (value === STATE_NOT_READY) throw_not_ready(MakeKey(null, 'group data'), false);
  return value;
}

function reset_when_another(instance: ElementInstance): () => void {
  let last: AuthorValue = null;
  return () => {
    const value = instance.state('group_data');
    if (k_object.compare(value, last)) return;
    const is_for_another = last !== null;
    last = value;
    reset_inputs_and_groups(instance, is_for_another);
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
