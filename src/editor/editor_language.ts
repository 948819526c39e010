import { error } from '@/logger';
import { own } from '@/u/shared/k_object';

/** The editor's own texts, in records within records. */
type EditorTexts = { [name: string]: string | EditorTexts };

let texts: EditorTexts = {};

export function set_data(data: EditorTexts): void {
  texts = data;
}
export const get_data = (): EditorTexts => texts;

/** The text that "saving.done" leads to. A missing one is reported, unless it may be missing. */
export function get_text(id: string, optional = false): string | EditorTexts | null {
  const found = id
    .split('.')
    .reduce<string | EditorTexts | null>(
      (place, name) => (place && typeof place === 'object' ? (own(place, name) ?? null) : null),
      texts,
    );
  if (!found && !optional) error('Missing editor language', { id });
  return found;
}
