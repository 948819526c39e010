/*
 * Builds a date field, with a time field after it when input_type is date_time, and keeps its look
 * in step with the element's properties. The fill function does this in every mode; in run mode it
 * goes on to load the pickers and hands the fields to DatePickers, which then writes what they
 * show. Pickers arrive late, so an early click or key press is remembered and answered once
 * DatePickers listens. On mobile roots an icon is laid over the node as well.
 */
import $ from 'jquery';
import { createComponent } from 'solid-js';
import { render } from 'solid-js/web';
import { parse_icon } from '@/constants/icon_sets';
import { CLICKABLE_ELEMENT } from '@/constants/runmode';
import { IconItemComponent } from '@/core/core_elements/components/IconItemComponent';
import { register_tab_index_listener } from '@/core/core_elements/core_elements_utilities/element_utils';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { evaluate_property, on_property_change } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { name_fields, register_focus, reset_input_div } from '@/web/inputs';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { load_pickers } from '@/web/pickers';
import { DatePickers, show_day } from './date_pickers';
import '@/web/pickers.css';

/** Before this runtime version the two fields stood closer. */
const NEWER_SIZES = 18;

export const date_input: WebHalf = {
  get_html: () => '<div></div>',
  initialize(instance) {
    instance.wait_for_visible_lite(() => fill(instance));
  },
};

const make_field = (name: string): JQuery<HTMLInputElement> =>
  $<HTMLInputElement>('<input type="text">').addClass(name);

function fill(instance: WebElementInstance): void {
  const canvas = instance.drawn_node as JQuery;
  const is_running = instance.run_mode();
  const has_time = instance.get_static_property('input_type') === 'date_time';
  const date = make_field('date_div');
  const time = has_time ? make_field('time_div') : undefined;
  const fields = time ? date.add(time) : date;

  canvas.addClass('date_picker_element').css('overflow', 'visible').append(fields);
  if (or_throw().kestro_version() < NEWER_SIZES) canvas.addClass('older-sizes');
  reset_input_div(fields);
  name_fields(instance, fields);
  if (instance.element.root_is_mobile()) draw_icon(instance, canvas, date);
  if (!instance.element.is_responsive_v1()) {
    register_tab_index_listener(instance, (index) => date.attr('tabindex', index));
  }
  on_property_change(instance, 'disabled', (is_disabled) => {
    // The cursor follows the property in every mode, while the fields themselves are disabled only
    // on a running page.
    fields.css('cursor', is_disabled ? 'default' : 'pointer');
    if (is_running) fields.prop('disabled', !!is_disabled);
  });
  // This runs again when a property behind the placeholder changes, such as the date format. The
  // day itself is taken from the clock at each run, so it doesn't move on at midnight by itself.
  instance.autorun(() => date.attr('placeholder', placeholder_of(instance, has_time)));
  on_property_change(instance, 'time_format', (format) => {
    time?.attr('placeholder', own_noon.get(format) ?? '');
    time?.toggleClass('twelve_hours', format === 'ampm');
  });
  // Nobody writes here: days are chosen, as soon as there is a calendar.
  fields.prop('readonly', true);
  // Outside run mode the fields are only a picture: they take no focus handling and no pickers are
  // loaded.
  if (!is_running) return;
  canvas.addClass(CLICKABLE_ELEMENT);
  register_focus(instance, fields);
  let is_awaited = false;
  fields.one('click keydown', () => {
    is_awaited = true;
  });
  // The log callback is the second argument of then, so it gets a failed load but not an error
  // thrown while the pickers are being set up. After a failed load the fields stay read-only and
  // empty of any picker.
  load_pickers().then(() => {
    // The element may have gone while the pickers loaded; its nodes must not be given pickers
    // then.
    if (instance.is_destroyed()) return;
    new DatePickers(instance, date, time).run();
    // This has to follow run, which registers the set_focus handler that opens a picker. The focus
    // check keeps the calendar from springing open for a visitor who has already moved on from the
    // date field.
    if (is_awaited && date.is(':focus')) instance.message('set_focus');
  }, log);
}

const own_noon = new Map([
  ['full', '12:00'],
  ['ampm', '12:00 AM'],
]);

/** Unless the author has one of his own, today's date shows how to write one. */
function placeholder_of(instance: WebElementInstance, has_time: boolean): string {
  // The author's own placeholder counts only where there is no time field; with one, the date
  // field shows today's date whatever overwrite_placeholder says.
  if (!has_time && instance.get_static_property('overwrite_placeholder')) {
    return evaluate_property(instance, 'placeholder') ?? '';
  }
  return show_day(instance, new Date());
}

/** On the views of a phone, which a browser shows in the editor. */
function draw_icon(instance: WebElementInstance, canvas: JQuery, date: JQuery): void {
  const overlay = $('<div class="icon_overlay">').appendTo(canvas.css('position', 'relative'));
  const wrapper = $('<div class="icon_wrapper">').appendTo(overlay);
  let end = () => {};
  // The arrow looks up end at the moment of destruction, so one registration disposes of whichever
  // icon was rendered last. Passing end itself would bind the empty function above.
  instance.on_destroy(() => end());
  on_property_change(instance, 'icon', (text) => {
    // The previous icon is disposed of first, since render adds to the wrapper and would leave the
    // old icon next to the new one.
    end();
    const icon = parse_icon(text);
    end = render(() => createComponent(IconItemComponent, { icon }), wrapper[0] as HTMLElement);
  });
  instance.autorun(() => {
    const read = (name: string) => evaluate_property(instance, name);
    const is_right = read('icon_placement') === 'right';
    const size = read('icon_size') ?? 0;
    const sides = ['top', 'right', 'bottom', 'left'];
    // The sides are listed in the order of the CSS shorthand, and an unset one counts as 0: top 4
    // and left 8 alone give "4px 0px 0px 8px".
    overlay.css({
      padding: sides.map((side) => `${read(`padding_${side}`) ?? 0}px`).join(' '),
      'justify-content': is_right ? 'flex-end' : 'flex-start',
    });
    wrapper.css({
      width: size,
      height: size,
      color: read('icon_color') ?? '',
      visibility: read('picker_style') === 'label_and_icon' ? 'visible' : 'hidden',
    });
    // The text goes to the side opposite the icon. A hidden icon still keeps its room and its
    // side, because visibility leaves the layout alone.
    date.css('text-align', is_right ? 'left' : 'right');
  });
}
