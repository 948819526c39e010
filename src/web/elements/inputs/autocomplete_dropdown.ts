/*
 * Runs a text field that suggests choices while its user types. The source finds texts for a query
 * and turns a text back into a value, the menu shows them, and a small record of what is already
 * settled decides when the field's content is submitted. Choosing, closing the list and leaving
 * the field all end in that one place, so a choice is not submitted twice. Values that come from
 * elsewhere are written into the field and count as settled. In the editor the field is read-only
 * and only shows its value.
 */
import $ from 'jquery';
import { register_tab_index_listener } from '@/core/core_elements/core_elements_utilities/element_utils';
import { run_element_workflow } from '@/core/core_elements/core_elements_utilities/element_workflows';
import { input_label } from '@/core/core_elements/shared/inputs/input_label';
import type { WebHalf } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property, on_property_change } from '@/lang/evaluation/element_eval';
import * as ktypes from '@/lang/ktypes';
import { is_rtl } from '@/languages';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { is_composing } from '@/u/client/dom';
import { run_once, Watcher } from '@/u/shared/async/autorun';
import {
  assign_enter_handler_in_input,
  flag_focus,
  follow_value,
  name_fields,
  register_focus,
  reset_input_div,
} from '@/web/inputs';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { SuggestionMenu } from '@/web/suggestion_menu';
import { make_source, type Source } from './suggestions';

/** Seconds. */
const TIMEOUT = 30;

export const autocomplete_dropdown: WebHalf = {
  get_html: () => '<div></div>',
  initialize(instance) {
    instance.wait_for_visible_lite(() => fill(instance));
  },
};

function fill(instance: WebElementInstance): void {
  const canvas = instance.drawn_node as JQuery;
  const is_running = instance.run_mode();
  const wrapper = $('<div class="twitter-typeahead">');
  const field = $<HTMLInputElement>('<input type="text" class="tt-input">');
  const hint = $<HTMLInputElement>(
    '<input class="tt-hint" readonly tabindex="-1" aria-hidden="true">',
  );
  // The hint joins the page only in run mode; in the editor it is made but never attached.
  canvas.css('overflow', 'visible').append(wrapper.append(is_running ? hint : '', field));
  reset_input_div(field.add(hint));
  name_fields(instance, field, input_label);
  if (!instance.element.is_responsive_v1()) {
    register_tab_index_listener(instance, (index) => field.attr('tabindex', index));
  }
  on_property_change(instance, 'placeholder', (text) => field.attr('placeholder', text ?? ''));
  instance.autorun(() =>
    field.add(hint).attr('dir', is_rtl(or_throw().app_language()) ? 'rtl' : 'ltr'),
  );
  const [node] = field;
  if (!node) return;
  flag_focus(node);
  if (is_running) run(instance, node, hint);
  else {
    node.readOnly = true;
    follow_value(instance, {
      write(value) {
        node.value = plain_text(instance, value);
      },
    });
  }
}

/** In the editor nobody searches. */
function plain_text(instance: WebElementInstance, value: AuthorValue): string {
  const style = instance.get_static_property('choices_style');
  if (style === 'geographic_places') {
    return ktypes.get('geographic_address').runmode_display(value) ?? '';
  }
  const field = instance.get_static_property('field_to_search');
  // A static choice is its own text; for others the searched field of the value is read, and
  // whatever is missing gives an empty text.
  return String((style === 'static' ? value : value?.child?.(field)?.get()) ?? '');
}

function run(
  instance: WebElementInstance,
  field: HTMLInputElement,
  hint: JQuery<HTMLInputElement>,
) {
  const source = make_source(instance);
  const read = (name: string) => evaluate_property(instance, name);
  const setting = (name: string) => instance.get_static_property(name);
  let is_left_aligned = false;
  on_property_change(instance, 'font_alignment', (alignment) => {
    is_left_aligned = alignment === 'left';
  });
  let most: number | null = null;
  on_property_change(instance, 'ac_list_max', (given) => {
    most = given;
  });

  // Made before the menu, whose callbacks use it.
  const leave = leaving(instance, field, source);
  const menu = new SuggestionMenu(instance, field, {
    // The limit is read when the answer comes, so a change counts from the next answer on. With 3,
    // ten texts become the first three; with none given, all pass.
    ask: (query, answer) =>
      source.ask(query, (texts) => answer(most == null ? texts : texts.slice(0, most))),
    hint,
    has_hint: () => is_left_aligned,
    takes_hint: () => !setting('allow_not_in_list'),
    // A choice is submitted at once. When the list then closes, the field holds what is settled
    // already, and nothing more happens.
    choose: () => leave.now(),
    on_close: leave.soon,
    on_open(list) {
      const style = getComputedStyle(field);
      list.css({
        'font-family': style.fontFamily,
        'font-size': style.fontSize,
        'border-radius': style.borderRadius,
        'text-align': field.dir === 'rtl' ? 'right' : 'left',
      });
    },
  });
  instance.on_destroy(() => menu.destroy());

  register_focus(instance, $(field));
  field.addEventListener('blur', leave.soon);
  field.addEventListener('keydown', (event) => {
    // Leaving the field is what submits the text, through the blur listener above. An Enter that
    // only ends a composed character must not do that.
    if (event.key === 'Enter' && !is_composing(event)) field.blur();
  });
  on_property_change(instance, 'not_submit_on_enter', (needs_modifier) =>
    assign_enter_handler_in_input(instance, !!needs_modifier, field),
  );
  on_property_change(instance, 'disabled', (is_disabled) => {
    field.disabled = !!is_disabled;
  });
  instance.on_message('set_focus', () => field.focus());
  instance.on_message('reset_input', (is_for_another) => {
    // Must come before the blur below: that fires its listener at once, which would submit the old
    // text.
    leave.forget();
    if (setting('allow_not_in_list')) instance.state('typed_content', null);
    if (is_for_another) field.blur();
  });
  follow_value(instance, {
    write(value) {
      // Written through here rather than straight into the field, or the next blur would take the
      // text for something typed.
      leave.show(source.text_of(value));
    },
  });

  if (setting('choices_style') !== 'dynamic') return;
  const has_lost_choice = Watcher(() => {
    const value = instance.state('has_been_changed') && instance.state('value');
    // Only a value that was changed since the start can be lost; the initial one stays, even if
    // the list lacks it.
    if (!value) return false;
    const type = instance.element.property('data_source').get_static_property('type_to_find');
    // Where there is no list at all, the choice counts as lost, too.
    return !read('data_source')?.contains(value, ktypes.get(type));
  });
  has_lost_choice.on_condition(true, () => instance.message('reset_input'));
  instance.on_destroy(() => has_lost_choice.destroy());
}

/** What stands in the field when its user is done becomes the value. */
function leaving(instance: WebElementInstance, field: HTMLInputElement, source: Source) {
  const setting = (name: string) => instance.get_static_property(name);
  // Free text is never kept for places, whatever the setting says.
  const keeps_text = () =>
    !!setting('allow_not_in_list') && setting('choices_style') !== 'geographic_places';
  let is_forgotten = false;
  /** What stands for the value already. The list closes, and then the field is left: that counts once. */
  let settled = '';

  const submit = (value: AuthorValue) => {
    // Either there is a real value, or text alone may not stand: then null is submitted, and any
    // text kept earlier is dropped.
    if (value || !keeps_text()) {
      instance.state('typed_content', null);
      instance.message('user_submit', value ?? null);
      return;
    }
    // The same text again would run the workflow a second time.
    if (instance.state('typed_content') === field.value) return;
    instance.state('typed_content', field.value);
    instance.state('has_been_changed', true);
    instance.state('value', null);
    run_element_workflow(instance, 'InputChanged');
  };
  const submit_current_text = () => {
    const text = field.value;
    if (text) {
      const value = source.value_of(text);
      // With "Par" typed and no match, the field is emptied and null submitted.
      if (!value && !setting('allow_not_in_list')) field.value = '';
      submit(value);
      return;
    }
    // An emptied field matters only if it held something before. Where text may be kept, the empty
    // text is then stored and the value cleared, so the next empty blur finds nothing held.
    const held = () => instance.state('value') || instance.state('typed_content');
    run_once(TIMEOUT, held).callback((error, is_held) => {
      if (error) log(error);
      else if (is_held) submit(null);
    });
  };
  const now = () => {
    submit_current_text();
    // Read after submitting, which may have emptied the field.
    settled = field.value;
  };
  return {
    now,
    show(text: string) {
      field.value = text;
      settled = text;
    },
    soon() {
      if (!is_forgotten && field.value !== settled) now();
    },
    /** The field shows another thing now: what stands in it has not been chosen for that. */
    forget() {
      is_forgotten = true;
      // Long enough for a blur in the same turn to be ignored; a later one by the user counts
      // again.
      queueMicrotask(() => {
        is_forgotten = false;
      });
    },
  };
}
