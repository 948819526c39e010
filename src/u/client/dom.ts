import { BBCODE_TAGS } from '@/constants/bbcode';
import { escape_markup } from '@/u/shared/escape_markup';

export { escape_markup as escape };

const TAG_START = new RegExp(`\\[/?(?:${BBCODE_TAGS.join('|')})[=\\s\\]]`, 'i');

/** Whether the text holds markup of the BBCode kind, as authors write it into texts. */
export const has_bbcode = (text: string): boolean =>
  // Every tag that begins before the last bracket is closed by one.
  TAG_START.test(text.slice(0, text.lastIndexOf(']') + 1));

/** Whether a node of that class, inside the one that hears the event, has heard it before. */
export function did_event_pass_through(event: Event, class_name: string): boolean {
  let node = event.target as Element | null;
  while (node && node !== event.currentTarget) {
    if (node.classList.contains(class_name)) return true;
    node = node.parentElement;
  }
  return false;
}

/** Whether the key belongs to a word that is still being composed, as in Japanese. Safari ends it first. */
export const is_composing = ({ isComposing, keyCode }: KeyboardEvent): boolean =>
  isComposing || keyCode === 229;
