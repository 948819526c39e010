import type { AuthorValue } from '@/lang/contracts/values';
import { NotReadyError } from '@/u/shared/errors';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/** One of several, as a control shows it. */
export interface Choice {
  value: AuthorValue;
  text: string;
}

/** Reactive: the first choices of an input, each with its text. */
export function read_choices(instance: WebElementInstance, most: number): Choice[] {
  const { E } = instance.element;
  const items: AuthorValue[] = E._get_raw_choice_list?.(instance)?.get_children(0, most) ?? [];
  const show = E._get_display_option?.(instance) ?? String;
  // Whatever has yet to load begins to do so together.
  let wait: NotReadyError | undefined;
  const choices = items.map((value) => {
    try {
      return { value, text: String(show(value) ?? '') };
    } catch (error) {
      if (!(error instanceof NotReadyError)) throw error;
      wait ??= error;
      return { value, text: '' };
    }
  });
  if (wait) throw wait;
  return choices;
}
