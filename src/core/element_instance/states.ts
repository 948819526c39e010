import { STATE_NOT_READY } from '@/constants/elements';
import type { AuthorValue } from '@/lang/contracts/values';
import { BoxClass } from '@/u/shared/async/autorun';
import { own } from '@/u/shared/k_object';
import type { ElementInstance } from '.';

export type States = Map<string, BoxClass<AuthorValue>>;

/** What the component that draws the element reports, once somebody has asked for it. */
export type Request = 'run_on_layout' | 'run_on_is_pressed';
/** One bit of an instance's `asked` for each. */
const requests: Record<Request, number> = { run_on_layout: 1, run_on_is_pressed: 2 };

/**
 * States of all elements that begin as a function of the instance. Their first reader has the component
 * report what it knows, which then takes the function's place.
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
    const { first_states } = instance.element.E;
    found = new BoxClass(computed_states.get(name) ?? own(first_states, name));
    instance._states.set(name, found);
  }
  return found;
}

/** Puts a value in the place of the function, which is about to answer its first reader with it. */
export function preset_state(instance: ElementInstance, name: string, value: AuthorValue): void {
  cell(instance, name).state = value;
}

export const is_asked = (instance: ElementInstance, request: Request): boolean =>
  (instance.asked & requests[request]) !== 0;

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
  box.set(value);
  const request = own(requests, name);
  if (!request || !!value === is_asked(instance, name as Request)) return;
  instance.asked ^= request;
  instance.listener?.(instance);
}
