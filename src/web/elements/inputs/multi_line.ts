import { input_label } from '@/core/core_elements/shared/inputs/input_label';
import { on_property_change } from '@/lang/evaluation/element_eval';
import { Box } from '@/u/shared/async/autorun';
import {
  assign_change_keyup_handlers,
  assign_enter_handler_in_input,
  follow_value,
  name_fields,
  reset_input_div,
  set_character_limit_on_input,
} from '@/web/inputs';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { load_once } from '@/web/load_once';

/*
 * A field of several lines, as pages of both layouts have it. How it grows is for each to say.
 */

export type Autosize = typeof import('autosize')['default'];

/** The widget by which a field grows with its text. */
export const load_autosize = load_once(
  (): Promise<Autosize> => import('autosize').then((module) => module.default),
);

/** From this runtime version on, a field that grows begins with one line. */
export const SINGLE_ROW_VERSION = 8;

/** Milliseconds that a disabled field is enabled for: else browsers don't tell its height. */
const TIME_TO_MEASURE = 5;

interface Growing {
  is_on(): boolean;
  measure(): void;
}

export function fill_multi_line(instance: WebElementInstance, growing: Growing): void {
  const canvas = instance.drawn_node as JQuery;
  const field = canvas[0] as HTMLTextAreaElement;
  reset_input_div(canvas);
  // A browser's extension for grammar would lay its own marks over it.
  canvas.attr('data-gramm_editor', 'false');
  on_property_change(instance, 'placeholder', (text) => {
    field.placeholder = text ?? '';
    growing.measure();
  });
  name_fields(instance, canvas, input_label);
  set_character_limit_on_input(instance);
  const measurements = Box(0);
  const count = (change: number) => measurements.set(measurements.dangerously_peek() + change);
  follow_value(instance, {
    write(value) {
      field.value = value ?? '';
      if (!growing.is_on()) return;
      if (!field.disabled) {
        growing.measure();
        return;
      }
      count(1);
      instance.setTimeout(() => {
        growing.measure();
        count(-1);
      }, TIME_TO_MEASURE);
    },
  });
  if (!instance.run_mode()) {
    field.readOnly = true;
    canvas.css('resize', 'none');
    return;
  }
  instance.on_message('set_focus', () => field.focus());
  assign_change_keyup_handlers(instance, () => field.value);
  assign_enter_handler_in_input(instance, true);
  let is_disabled = false;
  const apply = () => {
    field.disabled = is_disabled && measurements.get() === 0;
  };
  on_property_change(instance, 'disabled', (value) => {
    is_disabled = !!value;
    apply();
  });
  instance.autorun(apply);
}
