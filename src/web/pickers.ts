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
  /** What it holds: the days of a month, or the hours of a day. */
  component: { is_needed?: boolean; nodes(is_open: boolean): string };
  get(item: 'select'): Chosen | null;
  get(item: 'open'): boolean;
  /** Muted, it tells nobody. */
  set(items: object, options: { muted: boolean }): Picker;
  open(): Picker;
  close(): Picker;
  stop(): Picker;
  render(): Picker;
  on(event: 'render', run: () => void): Picker;
}

export type PickerKind = 'pickadate' | 'pickatime';

export interface PickerField extends JQuery {
  pickadate(settings: object): PickerField;
  pickadate(name: 'picker'): Picker;
  pickatime(settings: object): PickerField;
  pickatime(name: 'picker'): Picker;
}

async function load(): Promise<void> {
  await import('./picker_library');
  const language = get_datepicker_locale(or_throw().app_language());
  if (!language) return;
  // The one file whose name is written otherwise.
  const file = language === 'fa_ir' ? 'fa_IR' : language;
  await import(`../../node_modules/pickadate/lib/translations/${file}.js`);
}

/** With the first field that needs them, and in the language of the page. */
export const load_pickers = load_once(load);

/**
 * A click on the field opens its picker, and so do the keys that move in it: whoever only passes by
 * with the Tab key goes on. They must have loaded.
 */
export function make_picker(field: JQuery, kind: PickerKind, settings: object): Picker {
  const common = { container: document.body, updateInput: false };
  // The widget opens with the focus, also with one that is there already.
  const has_focus = field.is(':focus');
  field.on('keydown', (event) => {
    // The widget keeps this key to itself, also while there is nothing to close but a popup around the field.
    const is_for_others = event.key === 'Escape' && !picker.get('open');
    if (is_for_others) event.isImmediatePropagationStopped = () => true;
  });
  if (has_focus) field.trigger('blur');
  const picker = ($(field) as PickerField)[kind]({ ...common, ...settings })[kind]('picker');
  field.off(`focus.${field.attr('id')}`);
  if (has_focus) field.trigger('focus');
  draw_when_opened(picker);
  keep_focus(picker);
  picker.$root.on('keydown', (event) => leave_by_tab(picker, event));
  picker.$root.on('focusout', ({ relatedTarget: next }) => {
    if (next instanceof Element && !picker.$root[0]?.contains(next)) picker.close();
  });
  return picker;
}

/** From then on the widget keeps it up to date, also while it is closed. */
function draw_when_opened(picker: Picker): void {
  const { open } = picker;
  picker.open = () => {
    picker.open = open;
    picker.component.is_needed = true;
    picker.render();
    return open();
  };
}

const stops_of = ({ $root }: Picker): HTMLElement[] => $root.find('button, select').toArray();

/** The widget draws itself anew when a limit or value changes, also while somebody is in it. */
function keep_focus(picker: Picker): void {
  let place = -1;
  // The widget lets nobody further out hear of it.
  picker.$root[0]?.addEventListener(
    'focusin',
    ({ target }) => {
      place = stops_of(picker).indexOf(target as HTMLElement);
    },
    true,
  );
  picker.on('render', () => {
    const is_lost = document.activeElement === document.body;
    if (is_lost && picker.get('open')) stops_of(picker)[place]?.focus();
  });
}

/** A picker stands at the end of the page, but people go on from its field. */
function leave_by_tab(picker: Picker, event: JQuery.KeyDownEvent): void {
  if (event.key !== 'Tab') return;
  const stops = stops_of(picker);
  const { shiftKey: is_back, target } = event;
  if (is_back ? stops.slice(1).includes(target) : target !== stops.at(-1)) return;
  if (is_back) event.preventDefault();
  picker.close();
  picker.$node.trigger('focus');
}
