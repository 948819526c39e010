/*
 * Carries named messages to an element instance: first to the answer that its type defines in
 * `E.answers`, then to the handlers kept by name in `_msg_handlers`, in the order they were added.
 * Adding and removing store a new array under the name, never changing the old one. After the
 * instance is destroyed, sending delivers nothing and adding is ignored.
 */
import type { AuthorValue } from '@/lang/contracts/values';
import { error } from '@/logger';
import { autorun_top } from '@/u/shared/async/autorun';
import { own } from '@/u/shared/k_object';
import type { ElementInstance } from '.';

export type MessageHandler = (...args: AuthorValue[]) => unknown;
export type MessageHandlers = Map<string, readonly MessageHandler[]>;

export function supports_message({ element }: ElementInstance, name: string): boolean {
  const { E } = element;
  return (
    element.get_messages().includes(name) || !!E.get_private_messages?.(element)?.includes(name)
  );
}

/** Senders don't depend on what the handlers read. A failing handler ends the delivery. */
export function send(instance: ElementInstance, name: string, args: AuthorValue[]): void {
  // An undeclared name is reported but not refused: handlers added for it are still called.
  if (!instance.supports_message(name)) {
    error('Element does not support message name', { element_type: instance.element.type(), name });
  }
  if (instance.is_destroyed()) return;
  const { answers } = instance.element.E;
  const answer = own(answers, name);
  const handlers = instance._msg_handlers?.get(name);
  if (!answer && !handlers) return;
  autorun_top(() => {
    answer?.call(answers, instance, ...args);
    handlers?.forEach((handler) => void handler(...args));
  });
}

// Lists are replaced, so that a delivery reaches those who listened when it began.

export function add_handler(
  instance: ElementInstance,
  name: string,
  handler: MessageHandler,
): void {
  if (instance.is_destroyed()) return;
  instance._msg_handlers ??= new Map();
  instance._msg_handlers.set(name, [...(instance._msg_handlers.get(name) ?? []), handler]);
}

export function remove_handler(
  instance: ElementInstance,
  name: string,
  handler: MessageHandler,
): void {
  const handlers = instance._msg_handlers?.get(name) ?? [];
  const at = handlers.indexOf(handler);
  if (at < 0) return;
  // Drops one occurrence, so a handler added twice keeps listening once: removing f from [f, g, f]
  // leaves [g, f].
  instance._msg_handlers?.set(
    name,
    handlers.filter((_, index) => index !== at),
  );
}
