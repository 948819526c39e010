/*
 * Draws a checkbox with its label into the element's node and ties both to the element's
 * properties and value. The value flows in through an autorun that sets the box, and a visitor's
 * change flows out as a user_submit message carrying true or false. Outside run mode the box still
 * follows its label and value but submits nothing.
 */
import $ from 'jquery';
import { CLICKABLE_ELEMENT } from '@/constants/runmode';
import component from '@/core/core_elements/components/CheckboxComponent';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { on_property_change } from '@/lang/evaluation/element_eval';
import { LUID } from '@/u/shared/ids';
import { input_change_autorun, register_focus } from '@/web/inputs';
import { wait_for_use } from '@/web/instance/showing';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { is_checked } from './checked';
import './checkbox.css';

export const checkbox: WebHalf = {
  solid_component: component,
  use_legacy_in_editor: (element) => !element.root_is_mobile(),
  use_legacy_in_thumbnail: false,
  get_html: () => '<div></div>',
  initialize(instance) {
    wait_for_use(instance, () => void draw_checkbox(instance));
  },
};

/** Gives the box and its label, as the node now holds them. */
export function draw_checkbox(instance: WebElementInstance) {
  const canvas = instance.drawn_node as JQuery;
  // Label and box share this id, so a click on the text toggles the box too.
  const id = LUID();
  const box = $<HTMLInputElement>('<input type="checkbox">').attr('id', id);
  const label = $('<label>').attr('for', id);
  canvas
    .addClass('checkbox-box')
    .css('overflow', 'visible')
    .append(box.css('background-color', 'white'), label);
  register_focus(instance, box);
  instance.on_message('set_focus', () => void box.trigger('focus'));
  if (instance.run_mode()) {
    canvas.addClass(CLICKABLE_ELEMENT);
    // Setting the checked property from code fires no change event, so the autorun below can write
    // the box without its value coming back as a visitor's choice.
    box.on('change', () => instance.message('user_submit', !!box.prop('checked')));
    on_property_change(instance, 'disabled', (is_disabled) => box.prop('disabled', !!is_disabled));
  }
  on_property_change(instance, 'label', (text) => label.text(text ?? ''));
  input_change_autorun(instance, (value) => box.prop('checked', is_checked(value)));
  return { box, label };
}
