import type { ElementInstance } from '@/core/element_instance';
import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import type { StartingContext } from '@/lang/contracts/workflow_run';
import type { Expression } from '@/lang/expressions/Expression';
import type { Action } from '@/lang/workflow/Action';
import type { FrozenState } from '@/lang/workflow/FrozenState';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { get_or_make } from '@/u/shared/get_or_make';

/** An element that a workflow reads, and from where its id is looked up. */
interface Reference {
  id: string | null;
  from: ElementInstance;
}

/** The visible elements that the workflows read, each once, and the workflows whose conditions hold. */
export function find_inputs_to_check(
  instance: ElementInstance,
  workflows: Iterable<GenericEvent>,
  context: EvalContext,
  skip_conditions = false,
): { input_instances: ElementInstance[]; to_run: GenericEvent[] } {
  const { workflow: engine } = or_throw();
  const holds = (event: GenericEvent) =>
    skip_conditions || engine.should_workflow_run(context as StartingContext, event);
  const to_run = [...workflows].filter(holds);
  const found = new Map<string, ElementInstance>();
  for (const { id, from } of to_run.flatMap((event) => references_of(event, instance))) {
    const input = from.find_instance_by_id(id);
    if (input?.is_visible() && !found.has(input.toUniqueString())) {
      found.set(input.toUniqueString(), input);
    }
  }
  return { input_instances: [...found.values()], to_run };
}

function references_of(event: GenericEvent, instance: ElementInstance): Reference[] {
  const itself = { id: instance.element_id(), from: instance };
  return [
    ...elements_read(event, instance),
    ...(read_by(event).reads_itself ? [itself] : []),
    ...read_by_triggered(event, instance, new Set()),
  ];
}

const elements_read = (event: GenericEvent, from: ElementInstance): Reference[] =>
  read_by(event).element_ids.map((id) => ({ id, from }));

/** By the stored workflow. The definition doesn't change while the app runs. */
const known = new WeakMap<object, { element_ids: (string | null)[]; reads_itself: boolean }>();

const read_by = (event: GenericEvent) =>
  get_or_make(known, event.json._raw() as object, () => ({
    element_ids: event
      .find_expressions('GetElement')
      .to_array()
      .filter(relies_on_value)
      .map((expression) => expression.get_static_property('element_id')),
    reads_itself: event.find_expressions('ThisElement').to_array().some(relies_on_value),
  }));

/** Whoever asks whether an input is valid copes with one that isn't. */
const relies_on_value = (expression: Expression) =>
  (expression as AuthorValue).next?.()?.name?.() !== 'isnt_valid';

/** Of custom workflows the conditions aren't asked: what they are given is not known yet. */
function read_by_triggered(
  event: GenericEvent,
  instance: ElementInstance,
  passed: ReadonlySet<string | null>,
): Reference[] {
  const triggers = event.actions().filter((action: Action) => action.is_custom_event_trigger());
  return triggers.to_array().flatMap((trigger: Action) => {
    const triggered = trigger.get_custom_event();
    if (!triggered?.exists() || passed.has(triggered.id())) return [];
    const from = instance.find_instance_by_id(trigger.element_id()) ?? instance;
    const chain = new Set([...passed, triggered.id()]);
    return [...elements_read(triggered, from), ...read_by_triggered(triggered, from, chain)];
  });
}

/** Has the inputs that aren't valid show it. Gives the one that is to get the focus, if any. */
export function find_invalid_inputs(
  instance: ElementInstance,
  workflows: Iterable<GenericEvent>,
  context: StartingContext & { frozen_state: FrozenState },
): { validation_fail: boolean; min_top: ElementInstance | undefined; to_run: GenericEvent[] } {
  const { input_instances, to_run } = find_inputs_to_check(instance, workflows, context);
  let min_top: ElementInstance | undefined;
  for (const input of input_instances) {
    if (!input.get_messages().includes('display_validity')) continue;
    input.message('display_validity');
    const is_invalid =
      input.state('display_invalid') || context.frozen_state.is_invalid(input.dehydrate());
    if (is_invalid && (!min_top || lies_before(input, min_top))) min_top = input;
  }
  return { validation_fail: !!min_top, min_top, to_run };
}

const lies_before = ({ element: one }: ElementInstance, { element: other }: ElementInstance) =>
  one.get_top() < other.get_top() && one.get_left() <= other.get_left();
