import $ from 'jquery';
import { get_datepicker_locale } from '@/core/core_elements/shared/datepicker_locales';
import { or_throw } from '@/lib';
import { load_once } from './load_once';
// A stylesheet that failed to load would not be asked for again.
import 'pickadate/lib/themes/classic.css';
import 'pickadate/lib/themes/classic.date.css';
import 'pickadate/lib/themes/classic.time.css';

export type Day = [year: number, month: number, day: number];
export type Hour = [hours: number, minutes: number];

/** What somebody has chosen in a picker. */
interface Chosen {
  year: number;
  month: number;
  date: number;
  hour: number;
  mins: number;
}

export interface Picker {
  $root: JQuery;
  /** Its field. */
  $node: JQuery;
  get(item: 'select'): Chosen | null;
  /** Muted, it tells nobody. */
  set(items: object, options: { muted: boolean }): Picker;
  open(): Picker;
  close(): Picker;
  stop(): Picker;
}

interface PickerField extends JQuery {
  pickadate(settings: object): PickerField;
  pickadate(name: 'picker'): Picker;
  pickatime(settings: object): PickerField;
  pickatime(name: 'picker'): Picker;
}

async function load(): Promise<void> {
  await Promise.all([
    import('pickadate/lib/picker.date.js'),
    import('pickadate/lib/picker.time.js'),
  ]);
  const language = get_datepicker_locale(or_throw().app_language());
  if (!language) return;
  // The one file whose name is written otherwise.
  const file = language === 'fa_ir' ? 'fa_IR' : language;
  await import(`../../node_modules/pickadate/lib/translations/${file}.js`);
}

/** With the first field that needs them, and in the language of the page. */
export const load_pickers = load_once(load);

/** Opens a picker when the field gets the focus. They must have loaded. */
export function make_picker(
  field: JQuery,
  kind: 'pickadate' | 'pickatime',
  settings: object,
): Picker {
  const common = { container: document.body, updateInput: false };
  return ($(field) as PickerField)[kind]({ ...common, ...settings })[kind]('picker');
}

/** Gives the node the focus. Of a field with a picker that stays shut. */
export function focus_shut(node: HTMLElement): void {
  const keep_shut = (event: Event) => event.stopImmediatePropagation();
  const has_picker = node.matches('.picker__input');
  if (has_picker) document.addEventListener('focus', keep_shut, true);
  node.focus({ preventScroll: true });
  document.removeEventListener('focus', keep_shut, true);
}
