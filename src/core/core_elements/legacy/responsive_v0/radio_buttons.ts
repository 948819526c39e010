/*
 * Lays radio options out in rows and lets the element grow until all of them fit. Once the element
 * is visible, the wrapper is added to its node and the options run inside it. Each time they are
 * handed over, their widths are set first and the height is measured afterwards, as the widths
 * decide how many rows there are.
 */
import $ from 'jquery';
import { register_tab_index_listener } from '@/core/core_elements/core_elements_utilities/element_utils';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { calculate_border_width } from '@/web/css_helpers';
import { run_options } from '@/web/elements/inputs/radio_options';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { LegacyElementModification } from './element_modifications';

/** What an option has beside its label: the button, and the room between it and the next option. */
const BESIDE_LABEL = 30;

/** Radio buttons on an older page: as many in a row as fit, and as high as they need. */
export const radio_buttons: LegacyElementModification = {
  initialize(instance) {
    instance.wait_for_visible_lite(() => {
      const canvas = instance.drawn_node as JQuery;
      const wrapper = $('<div class="radio-v0">').appendTo(canvas);
      if (instance.edit_mode()) wrapper.css('height', '100%');
      run_options(instance, wrapper, (options) => {
        size_labels(instance, options);
        if (!instance.edit_mode() && !instance.thumbnail_mode()) make_room(instance, wrapper);
      });
      register_tab_index_listener(instance, (index) =>
        wrapper.find('input').first().attr('tabindex', index),
      );
    });
  },
};

/** Reactive. */
function size_labels(instance: WebElementInstance, options: readonly HTMLElement[]): void {
  const width: number = evaluate_property(instance, 'width');
  const columns: number = instance.get_static_property('columns');
  // With 2 columns for an element 200 wide, a width of 300 gives floor(600 / 200) = 3 in a row. A
  // narrow width still gives 1, so the division below is never by zero.
  const in_row = Math.max(1, Math.floor((columns * width) / instance.element.get_width()));
  const option_width = (width - calculate_border_width(instance)) / in_row;
  for (const [index, option] of options.entries()) {
    $(option)
      .css({ width: option_width, 'margin-top': index < in_row ? 3 : 12 })
      .find('label')
      .css('width', option_width - BESIDE_LABEL);
  }
}

function make_room(instance: WebElementInstance, wrapper: JQuery): void {
  const canvas = instance.drawn_node as JQuery;
  const around = (canvas.outerHeight() ?? 0) - (canvas.height() ?? 0);
  // Measured later, when the new widths count. A wrapper without height, such as a hidden one,
  // changes nothing, and the element never gets lower than its own height.
  instance._set_immediate(() => {
    const needed = wrapper.height() ?? 0;
    if (needed > 0) instance.set_height(Math.max(instance.element.get_height(), needed + around));
  });
}
