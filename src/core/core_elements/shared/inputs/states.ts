import { NV_MARKER } from '@/constants/hydration';
import { run_element_workflow } from '@/core/core_elements/core_elements_utilities/element_workflows';
import type { ElementInstance } from '@/core/element_instance';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { owner_error } from '@/logger';
import { on_visibility_change } from '@/platform/visibility';
import { Watcher } from '@/u/shared/async/autorun';
import * as k_object from '@/u/shared/k_object';
import { if_another_comes, present_target, run_auto_binding } from './auto_binding';
import { begun_target, record_of, type Target } from './record';
import { forget_at_log_out } from './secrets';

type Answers = NonNullable<ElementDefinition['answers']>;

/** What an input holds until its user, or a workflow, gives it something else. */
function starting_content(instance: ElementInstance): AuthorValue {
  const record = record_of(instance);
  if (record.is_starting) {
    const message = "Circular reference evaluating the input's initial content";
    owner_error(message, { display: message, element_instance: instance, prop_name: 'content' });
    return null;
  }
  record.is_starting = true;
  try {
    return instance.element.E.get_starting_content?.(instance) ?? null;
  } finally {
    record.is_starting = false;
  }
}

const is_invalid = (instance: ElementInstance): boolean =>
  !instance.element.E.content_validated?.(instance.state('value'), instance);

const value_that_is_valid = (instance: ElementInstance): AuthorValue =>
  instance.state('is_invalid') ? { [NV_MARKER]: true } : instance.state('value');

/** Nobody is told of a mistake before he could make it. */
const display_invalid = (instance: ElementInstance): boolean =>
  !!(instance.state('has_been_changed') || instance.state('force_display_validity')) &&
  instance.state('is_invalid');

/** Gives an input its value and its validity, which are worked out whenever they are read. */
export function register_input_states(
  _definition: ElementDefinition,
  states: readonly string[],
  instance: ElementInstance,
): void {
  instance.state('value', starting_content);
  if (!instance.run_mode()) return;
  instance.state('value_that_is_valid', value_that_is_valid);
  if (states.includes('is_invalid')) instance.state('is_invalid', is_invalid);
  if (states.includes('display_invalid')) instance.state('display_invalid', display_invalid);
}

/** For web pages, at the first key. */
export function begin_typing(instance: ElementInstance, tell_now: () => void): void {
  record_of(instance).typing ??= { target: target_of(instance), tell_now };
}

/** Bound inputs with an edit. */
const to_submit = new Set<ElementInstance>();
let is_following = false;

/** The system may end an app that nobody sees. Whoever comes back types on. */
function submit_when_left(instance: ElementInstance): void {
  if (!instance.get_static_property('auto_binding')) return;
  to_submit.add(instance);
  instance.on_destroy(() => to_submit.delete(instance));
  if (is_following) return;
  is_following = true;
  on_visibility_change((is_visible) => {
    if (is_visible) return;
    for (const input of [...to_submit]) submit(input, input.state('value', undefined, true));
  });
}

/**
 * The thing that somebody sees, or has seen when he began to type; of words that he adds to others, the one
 * for which those wait. He is let go when another one comes.
 */
function target_of(instance: ElementInstance, value?: AuthorValue): Target | undefined {
  const { waiting } = record_of(instance);
  const adds = waiting && typeof value === 'string' && value.includes(waiting.words);
  const begun = begun_target(instance);
  const target = adds ? waiting.target : (begun ?? present_target(instance));
  if (!target || target === begun) return target;
  if_another_comes(instance, target, () => {
    if (begun_target(instance) === target) instance.message('reset_input', true);
  });
  return target;
}

/** Gives what its user has begun there, and leaves nothing of it. */
function take_edit(instance: ElementInstance) {
  const record = record_of(instance);
  const { edit } = record;
  record.edit = undefined;
  to_submit.delete(instance);
  return edit;
}

function submit(instance: ElementInstance, value: AuthorValue): void {
  const target = target_of(instance, value);
  take_edit(instance);
  const waits = (target?.thing || target?.sought) && typeof value === 'string' && value !== '';
  record_of(instance).waiting = waits ? { words: value, target } : undefined;
  run_auto_binding(instance, value, false, target);
  run_changed_workflows(instance);
  or_throw().element.emit('user_changed_input', { instance, val: value });
}

/** Whether somebody has typed into an input since then, be it half a word. */
export function has_newer_text(instance: ElementInstance, since: Date | undefined): boolean {
  const record = record_of(instance);
  record.typing?.tell_now();
  return !!since && (record.changed_at ?? 0) > since.getTime();
}

/** Milliseconds in which another tap on "Send" only repeats the first: nothing is missing then. */
const SOON = 500;

/** How inputs answer the component that draws them, and workflows. */
export const input_answers: Answers = {
  /** While the user types. */
  user_change(instance, value) {
    if (!change(instance, value)) return;
    const record = record_of(instance);
    record.changed_at = Date.now();
    if (record.edit) return;
    record.edit = { target: target_of(instance, value) };
    submit_when_left(instance);
  },
  /** The user is done. */
  user_submit(instance, value) {
    const is_new = change(instance, value);
    if (!record_of(instance).edit && !is_new) return;
    instance.state('is_focused', false);
    submit(instance, value);
  },
  display_validity(instance) {
    if (Date.now() - (record_of(instance).emptied_at ?? 0) < SOON) return;
    instance.state('force_display_validity', true);
  },
  reset_input(instance, is_for_another) {
    const record = record_of(instance);
    record.typing?.tell_now();
    record.waiting = undefined;
    const target = take_edit(instance)?.target;
    if (is_for_another && target) {
      run_auto_binding(instance, instance.state('value', undefined, true), false, target);
    }
    instance.state('force_display_validity', false);
    if (!instance.state('has_been_changed')) return;
    record.emptied_at = Date.now();
    instance.state('has_been_changed', false);
    instance.state('value', starting_content);
  },
};

/** Whether somebody has given an input in there something that he may still want to use. */
export const holds_input = (instance: ElementInstance): boolean =>
  (peek(instance, 'has_been_changed') && !!peek(instance, 'value')) ||
  instance.current_children.some(holds_input);

/** Most elements have no such state, and get none by this. */
const peek = (instance: ElementInstance, state: string) =>
  instance._states?.get(state)?.dangerously_peek();

/** The workflows of an element run one press at a time. A change meanwhile is more than another press. */
function run_changed_workflows(instance: ElementInstance): void {
  if (!instance.state('force_pressed')) {
    run_element_workflow(instance, 'InputChanged');
    return;
  }
  const record = record_of(instance);
  if (record.has_waiting_change) return;
  record.has_waiting_change = true;
  const watcher = Watcher(() => !!instance.state('force_pressed'));
  const end = () => {
    record.has_waiting_change = false;
    watcher.destroy();
  };
  instance.on_destroy(end);
  watcher.once_condition(false, () => {
    end();
    run_element_workflow(instance, 'InputChanged');
  });
}

/** Also true when the user gives what the input began with: from then on it is his own. */
function change(instance: ElementInstance, given: AuthorValue): boolean {
  const value = given ?? null;
  if (k_object.compare(instance.state('value', undefined, true), value)) return false;
  instance.state('has_been_changed', true);
  instance.state('value', value);
  if (instance.is_secure()) forget_at_log_out(instance);
  return true;
}
