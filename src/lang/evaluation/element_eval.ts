import { NOT_STATIC_PROP } from '@/constants/elements';
import { is_covered } from '@/core/element_instance/cover';
import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { State } from '@/lang/elements/State';
import type { Style } from '@/lang/elements/Style';
import { stored_property } from '@/lang/elements/stored_places';
import { S } from '@/lang/json/shrinks';
import { or_throw } from '@/lib';
import * as logger from '@/logger';
import { FakeWatcher, type Watcher } from '@/u/shared/async/autorun';
import { type KeyBase, throw_not_ready, WaitFor } from '@/u/shared/async/k_async';
import { Fiber } from '@/u/shared/async/k_fiber';
import { ReactiveGlobalState } from '@/u/shared/async/reactive_state';
import { NotReadyError, OwnerError, UnexpectedError } from '@/u/shared/errors';
import * as k_object from '@/u/shared/k_object';
import { on_server, running_test } from '@/u/shared/run_environment';
import { edit_eval } from './element_edit_eval';
import type { Instance } from './instance';
import { at_its_moment, find_watcher, is_state_on, owned_watcher } from './instance_watchers';
import { eval_property } from './node_eval';
import { get_mapped_property } from './property_mapping';
import { run_eval, static_value_of_style } from './run_eval';

export { is_state_on };

let asks_only_fixed = false;
let refusal: UnexpectedError | undefined;

/** Not made while the script loads: under developer tools a browser reads all of it again to note the error's place. */
function refuse(): never {
  refusal ??= new UnexpectedError('Only what can not change was asked for');
  throw refusal;
}

export const is_refusal = (failure: unknown): boolean => !!failure && failure === refusal;

/**
 * Whoever asks for a property that can change gets no further, and the function fails. So it reads no
 * data and asks no server.
 */
export function without_changing<T>(fn: () => T): T {
  const outer = asks_only_fixed;
  asks_only_fixed = true;
  try {
    return fn();
  } finally {
    asks_only_fixed = outer;
  }
}

/**
 * The present value of a property as the instance shows it. The running computation runs again when
 * it changes. With `pre_cache` only its evaluation is started.
 */
export function evaluate_property(
  instance: Instance | null | undefined,
  name: string,
  pre_cache = false,
): AuthorValue {
  if (!instance || instance.is_destroyed()) return null;
  if (name === 'width' || name === 'height') {
    const measure = measured_by(instance, name);
    if (measure) return measure();
  }
  const value = fixed_value(instance, name);
  if (value !== NOT_STATIC_PROP) return pre_cache ? undefined : value;
  if (asks_only_fixed) refuse();
  if (on_server() && !running_test()) {
    const display = `Property ${name} of ${instance.element.display()} cannot be evaluated in workflows on the server`;
    throw new OwnerError('cannot evaluate property on server', { name, display });
  }
  const watcher = property_watcher(instance, name);
  if (!watcher) {
    const element = instance.element.get_name(true);
    throw new OwnerError(`Recursion when evaluating property ${name} on element "${element}"`);
  }
  return pre_cache ? undefined : read(watcher, instance, name);
}

/** What failed was reported when it did; drawing goes on without the value. */
function read(watcher: Watcher<AuthorValue>, instance: Instance, name: string): AuthorValue {
  const [is_ready, outcome] = watcher.get_current(true);
  if (is_ready === null) return undefined;
  const { CurrentAutoRun, CurrentNotReadyCatcher } = ReactiveGlobalState;
  if (!(CurrentAutoRun || CurrentNotReadyCatcher || Fiber) && instance.run_mode()) {
    logger.error('Calling evaluate_property outside of an autorun or watcher', { name });
  }
  if (is_ready) return outcome;
  return throw_not_ready(outcome as KeyBase);
}

/** The layout engine decides the size of most elements, whatever is stored. */
function measured_by(
  instance: Instance,
  dimension: 'width' | 'height',
): (() => AuthorValue) | undefined {
  const { element } = instance;
  const root = element.root();
  if (root?.get_responsive_version() !== 0 && element.uses_css_responsive()) {
    return () => instance.state(`current_${dimension}`);
  }
  if (root?.use_responsive_algorithm() && !or_throw().is_edit_mode()) {
    return () => instance._dimension_box(dimension);
  }
  return undefined;
}

/** The value that no instance can change, worked out once for all of them; else the mark. */
function fixed_value(instance: Instance, name: string): AuthorValue {
  if (!instance.run_mode()) return NOT_STATIC_PROP;
  try {
    const node = instance.element.stored_node;
    const known = node.get_precomputed();
    const value = known[name];
    if (value !== undefined) return value;
    // All that is stored stands in the record: what doesn't is as the type has it.
    const given = node.E.default_transformer ? undefined : node.default_value(name);
    if (given !== undefined) return given;
    known[name] = node.get_styleable_static_property(name, true) ?? null;
    return known[name];
  } catch {
    // A definition that can't be read fails again in the property's watcher, which reports it.
    return NOT_STATIC_PROP;
  }
}

function property_watcher(instance: Instance, name: string): Watcher<AuthorValue> | undefined {
  return find_watcher(instance, name, () => make_property_watcher(instance, name));
}

function make_property_watcher(instance: Instance, name: string): Watcher<AuthorValue> {
  const evaluate = evaluator_or_failure(instance.element.stored_node, name);
  if (typeof evaluate !== 'function') return FakeWatcher(evaluate);
  const watcher =
    name === 'is_visible'
      ? owned_watcher(instance, {
          fn: at_its_moment(instance, () => evaluate_visibility(instance, evaluate)),
          may_wait: () => is_covered(instance),
        })
      : owned_watcher(
          instance,
          at_its_moment(instance, () => evaluate(instance)),
        );
  if (!or_throw().is_edit_mode()) {
    watcher.on_error((error) => instance.on_run_eval_error(name, error));
  }
  return watcher;
}

function evaluate_visibility(instance: Instance, evaluate: Evaluator): AuthorValue {
  instance.evaluating_visibility = true;
  try {
    return evaluate(instance);
  } finally {
    instance.evaluating_visibility = false;
  }
}

/** How an instance gets the value of a property; a constant where that is the same for all. */
type Evaluator = (instance: Instance) => AuthorValue;

function evaluator_or_failure(element: GenericElement, name: string): Evaluator | AuthorValue {
  try {
    return evaluator_of(element, name);
  } catch (error) {
    return () => {
      throw error;
    };
  }
}

function evaluator_of(element: GenericElement, name: string): Evaluator | AuthorValue {
  if (or_throw().is_edit_mode()) return (instance: Instance) => edit_eval(name, instance);
  if (on_server()) return make_evaluator(element, name);
  element._property_watcher_fns ??= new Map();
  const known = element._property_watcher_fns;
  if (!known.has(name)) known.set(name, make_evaluator(element, name));
  return known.get(name);
}

function make_evaluator(element: GenericElement, name: string): Evaluator | AuthorValue {
  const style = element.style_of_property(name);
  const states = relevant_states(element, style, name);
  const decider = element.deciding_style(name);
  const value = decider ? undefined : own_value(element, name);
  if (!states.length && value !== NOT_STATIC_PROP) {
    return decider ? static_value_of_style(decider, name) : value;
  }
  return (instance: Instance) =>
    run_eval(name, style, states, value, instance, element, evaluate_property);
}

/** Those that set the property; of the ones that are on, the last wins. */
function relevant_states(element: GenericElement, style: Style | null, name: string): State[] {
  const versions = [element.element_version(false), element.element_version(true)] as const;
  const stored_name = get_mapped_property(...versions, name) ?? name;
  return [
    ...(style?.states() ?? []).filter((state) => state.property_names().includes(name)),
    ...element.states().filter((state) => state.property_names().includes(stored_name)),
  ];
}

function own_value(element: GenericElement, name: string): AuthorValue {
  const stored = stored_property(element, name) ?? null;
  if (stored === null || stored[S.type] === 'Empty') return element.get_default(name) ?? null;
  return typeof stored === 'object' ? NOT_STATIC_PROP : stored;
}

/**
 * For what is evaluated once per item: the value against the given context, from the last of the
 * element's own states that is on and sets the property, else from the node.
 */
export function eval_property_with_states(
  node: GenericElement,
  name: string,
  context: EvalContext,
): AuthorValue {
  const instance: Instance = context.element;
  const winner = instance.element
    .states()
    .filter((state) => !state.property(name).is_empty() && is_state_on(instance, state))
    .at(-1);
  return eval_property(winner ?? node, name, context);
}

export function get_property_watcher(
  instance: Instance,
  name: string,
  asked_by = 'get_property_watcher',
): Watcher<AuthorValue> {
  const watcher = property_watcher(instance, name);
  if (!watcher) throw new UnexpectedError(`${asked_by} called recursively`);
  return watcher;
}

/** Starts the evaluation of what will be drawn, so that the waits for data overlap. */
export function pre_cache(instance: Instance, names: readonly string[]): void {
  for (const name of names) evaluate_property(instance, name, true);
}

type Callback = (value: AuthorValue) => void;

/**
 * Calls back with the value, or a record of values, once it is ready and after every change, until
 * the instance is destroyed. What can't change is told once, at once.
 */
export function on_property_change(
  instance: Instance,
  names: string | readonly string[],
  callback: Callback,
): void {
  const tell = while_alive(instance, callback);
  if (typeof names === 'string') {
    const value = fixed_value(instance, names);
    if (value === NOT_STATIC_PROP) changing_property(instance, names).on_value(tell);
    else tell(value);
    return;
  }
  const fixed: Record<string, AuthorValue> = {};
  const changing: [name: string, watcher: Watcher<AuthorValue>][] = [];
  for (const name of names) {
    const value = fixed_value(instance, name);
    if (value === NOT_STATIC_PROP) changing.push([name, changing_property(instance, name)]);
    else fixed[name] = value;
  }
  if (!changing.length && instance.run_mode()) tell(fixed);
  else {
    const fn = () => ({
      ...Object.fromEntries(changing.map(([name, watcher]) => [name, watcher.get()])),
      ...fixed,
    });
    owned_watcher(instance, { fn, compare: have_same_members }).on_value(tell);
  }
}

const have_same_members = (a: Record<string, AuthorValue>, b: Record<string, AuthorValue>) =>
  Object.keys(a).every((name) => k_object.compare(a[name], b[name]));

const changing_property = (instance: Instance, name: string) =>
  get_property_watcher(instance, name, 'on_property_change');

/**
 * A callback that meets a value still loading is called again with the same value, unless it has
 * been told a later one.
 */
function while_alive(instance: Instance, callback: Callback): Callback {
  let latest: AuthorValue;
  return function tell(value) {
    if (instance.is_destroyed() || !instance.element.exists()) return;
    latest = value;
    try {
      callback(value);
    } catch (error) {
      if (!(error instanceof NotReadyError && error.not_ready_key)) throw error;
      WaitFor(error.not_ready_key as KeyBase, () => {
        if (Object.is(value, latest)) tell(value);
      });
    }
  };
}
