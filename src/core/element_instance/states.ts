import { STATE_NOT_READY } from '@/constants/elements';
import type { AuthorValue } from '@/lang/contracts/values';
import { BoxClass } from '@/u/shared/async/autorun';
import type { ElementInstance } from '.';

export type States = Map<string, BoxClass<AuthorValue>>;

/** What the component that draws the element reports, once somebody has asked for it. */
const asked_of_component = new Set<string>(['run_on_layout', 'run_on_is_pressed']);
export type Request = 'run_on_layout' | 'run_on_is_pressed';

/**
 * States that begin as a function of the instance. Their first reader has the component report what
 * it knows, which then takes the function's place.
 */
const computed_states = new Map<string, (instance: ElementInstance) => AuthorValue>([
  ['current_width', (instance) => instance._first_size('current_width')],
  ['current_height', (instance) => instance._first_size('current_height')],
  ['is_pressed', (instance) => instance._first_pointer_state('is_pressed')],
  ['is_hovered', (instance) => instance._first_pointer_state('is_hovered')],
]);

function cell(instance: ElementInstance, name: string): BoxClass<AuthorValue> {
  instance._states ??= new Map();
  let found = instance._states.get(name);
  if (!found) {
    found = new BoxClass(computed_states.get(name));
    instance._states.set(name, found);
  }
  return found;
}

/** Puts a value in the place of the function, which is about to answer its first reader with it. */
export function preset_state(instance: ElementInstance, name: string, value: AuthorValue): void {
  cell(instance, name).state = value;
}

export const is_asked = (instance: ElementInstance, request: Request): boolean =>
  !!instance._states?.get(request)?.dangerously_peek();

/** With `raw` a computed state gives its function. */
export function read_state(instance: ElementInstance, name: string, raw: boolean): AuthorValue {
  const value = cell(instance, name).get();
  return typeof value === 'function' && !raw ? value(instance) : value;
}

export function write_state(instance: ElementInstance, name: string, value: AuthorValue): void {
  const box = cell(instance, name);
  if (value === STATE_NOT_READY) {
    box.not_ready();
    return;
  }
  const turns = asked_of_component.has(name) && box.dangerously_peek() !== value;
  box.set(value);
  if (turns) instance.listener?.();
}
