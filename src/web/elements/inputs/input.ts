/*
 * Draws a one-line input whose HTML type follows the element's content format, and wires it once
 * the element is visible. At run time the field gets handlers for changes, for being disabled and
 * for the Enter key; elsewhere it is read-only. In both cases `run_text_field` comes last and
 * keeps the shown text in step with the element's value.
 */
import component from '@/core/core_elements/components/InputComponent';
import { register_tab_index_listener } from '@/core/core_elements/core_elements_utilities/element_utils';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { on_property_change } from '@/lang/evaluation/element_eval';
import {
  assign_change_keyup_handlers,
  assign_enter_handler_in_input,
  format_to_type,
  reset_input_div,
  set_character_limit_on_input,
  switch_disabled_or_not,
} from '@/web/inputs';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { read_field, run_text_field, show_placeholder } from './text_field';

const attributes: Record<string, string> = {
  number: 'type="input" inputmode="decimal"',
  password: 'type="password" autocomplete="new-password"',
};

export const input: WebHalf = {
  solid_component: component,
  use_legacy_in_editor: true,
  use_legacy_in_thumbnail: true,
  get_html(instance) {
    const type = format_to_type(instance.get_static_property('content_format'));
    // A type without an entry in `attributes` is used as it is: `email` would give `<input
    // type="email">`. For `number` the type is one that browsers don't know and so treat as text,
    // with a keypad for decimals.
    return `<input ${attributes[type] ?? `type="${type}"`}>`;
  },
  initialize(instance) {
    instance.wait_for_visible_lite(() => fill(instance));
  },
};

function fill(instance: WebElementInstance): void {
  const canvas = instance.drawn_node as JQuery<HTMLInputElement>;
  const field = canvas[0] as HTMLInputElement;
  reset_input_div(canvas);
  if (!instance.element.is_responsive_v1()) {
    register_tab_index_listener(instance, (index) => canvas.attr('tabindex', index));
  }
  on_property_change(instance, 'placeholder', (text) => show_placeholder(field, text ?? ''));
  set_character_limit_on_input(instance);
  if (instance.run_mode()) {
    assign_change_keyup_handlers(instance, () => read_field(instance, field));
    switch_disabled_or_not(instance);
    on_property_change(instance, 'not_submit_on_enter', (needs_modifier) =>
      assign_enter_handler_in_input(instance, !!needs_modifier),
    );
  } else field.readOnly = true;
  run_text_field(instance, field);
}
