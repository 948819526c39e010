/*
 * Fills a native select with the element's choices and keeps its selection in step with the
 * element's value. Each choice is an option whose value is a JSON key, so a value from the element
 * finds its option through key_of, and a visitor's pick is parsed back before it is submitted. One
 * autorun reads the choices and redraws the list, another passes in the value, and both end in
 * show. They share the shown value, the mandatory flag and the placeholder option, which also
 * serves as the loading text.
 */
import { register_tab_index_listener } from '@/core/core_elements/core_elements_utilities/element_utils';
import { rehydrate_dropdown_value } from '@/core/core_elements/shared/dropdowns';
import { dehydrate_tree } from '@/db/hydrate';
import type { WebHalf } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property, on_property_change } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { Box } from '@/u/shared/async/autorun';
import { NotReadyError } from '@/u/shared/errors';
import {
  input_change_autorun,
  name_fields,
  register_focus,
  reset_input_div,
  switch_disabled_or_not,
} from '@/web/inputs';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { type Choice, read_choices } from './choices';
import './dropdown.css';

/** What stands in the list for no choice: nobody has chosen yet, and somebody has taken it back. */
const PLACEHOLDER = 'PLACEHOLDER_1427118222253';
const BLANK = 'BLANK_1427118194589';

/** The browser's own list opens with no more without a wait. */
const MOST_CHOICES = 5000;
/** From this runtime version on, the list looks alike in all browsers. */
const OWN_CHEVRON = 16;

export const dropdown: WebHalf = {
  get_html: () => '<select></select>',
  initialize(instance) {
    instance.wait_for_visible_lite(() => fill(instance));
  },
};

/** By it the list knows a choice again. */
const key_of = (value: AuthorValue): string => JSON.stringify(dehydrate_tree(value) ?? null);

/**
 * The text is set as textContent, so markup in a choice appears as plain characters.
 */
function make_entry(name: string, key: string, text: string): HTMLOptionElement {
  const entry = document.createElement('option');
  entry.className = name;
  entry.value = key;
  entry.textContent = text;
  return entry;
}

function fill(instance: WebElementInstance): void {
  const canvas = instance.drawn_node as JQuery;
  const list = canvas[0] as HTMLSelectElement;
  reset_input_div(canvas.addClass('dropdown-list'));
  if (or_throw().kestro_version() >= OWN_CHEVRON) canvas.addClass('dropdown-chevron');
  if (instance.element.is_responsive_v1()) canvas.css('display', 'block');
  else {
    canvas.css({ 'padding-left': 5, 'padding-right': 15 });
    if (instance.run_mode()) {
      register_tab_index_listener(instance, (index) => canvas.attr('tabindex', index));
    }
  }
  on_property_change(instance, ['font_color', 'placeholder_color'], (colours) => {
    list.style.setProperty('--choice_color', colours.font_color);
    list.style.setProperty('--placeholder_color', colours.placeholder_color);
  });

  const placeholder = make_entry('dropdown-placeholder', key_of(PLACEHOLDER), '');
  // A hidden option is left out of the open list but can still be selected, so the closed control
  // shows its text.
  placeholder.hidden = true;
  list.append(placeholder);
  // The last value is kept here so that a redraw of the options can select it again, even if it
  // came before its choice had loaded.
  let shown: AuthorValue = null;
  let is_mandatory = false;

  const show = (value: AuthorValue) => {
    shown = value;
    // A mandatory list has no blank entry, so an empty value always falls back to the placeholder
    // there. Otherwise null gives the placeholder at first and the blank entry once
    // has_been_changed is set.
    const was_cleared = !is_mandatory && !!instance.state('has_been_changed');
    const key = key_of(value ?? (was_cleared ? BLANK : PLACEHOLDER));
    const is_empty = key === placeholder.value;
    placeholder.disabled = !is_empty;
    // A key without a matching option leaves the select with nothing selected; write calls show
    // again when new options arrive.
    list.value = key;
    list.classList.toggle('shows-placeholder', is_empty);
  };

  /** A later choice of the same value would never be found again. */
  let entries = '';
  const write = (choices: readonly Choice[]) => {
    // The blank entry goes in first, and a Map keeps that order, so it heads the list.
    const texts = new Map(is_mandatory ? [] : [[key_of(BLANK), '']]);
    for (const { value, text } of choices) {
      const key = key_of(value);
      if (!texts.has(key)) texts.set(key, text);
    }
    // Options are rebuilt only if a key, a text or their order differs, which spares the browser
    // up to 5000 new nodes on a run that changed nothing.
    const latest = JSON.stringify([...texts]);
    if (latest === entries) return;
    entries = latest;
    const made = [...texts].map(([key, text]) => make_entry('dropdown-choice', key, text));
    list.replaceChildren(placeholder, ...made);
    // Replacing the options loses the browser's selection, so it is made again from the last
    // value.
    show(shown);
  };
  // This selects the placeholder without touching the shown value, so the real selection can come
  // back after loading.
  const wait = () => {
    placeholder.textContent = or_throw().get_text('CORE', 'LOADING') ?? '';
    placeholder.disabled = false;
    list.value = placeholder.value;
  };

  const has_focus = Box(false);
  let is_drawn = false;
  instance.autorun(() => {
    // A list that is open doesn't change under its reader.
    if (!instance.is_visible() || (is_drawn && has_focus.get())) return;
    // The flag has to be read before write and show, as both depend on it.
    is_mandatory = !!evaluate_property(instance, 'mandatory');
    try {
      write(read_choices(instance, MOST_CHOICES));
    } catch (error) {
      if (error instanceof NotReadyError) wait();
      // The error goes on to the autorun even after the loading text is up, so an unfinished read
      // never passes for a drawn list.
      throw error;
    }
    placeholder.textContent = evaluate_property(instance, 'placeholder') ?? '';
    // When the entries are unchanged write returns early, and this call is what takes the
    // selection back from the loading text.
    show(shown);
    // Set only after a full draw, so focus on a list that is still loading for the first time
    // doesn't hold back its choices.
    is_drawn = true;
  });
  input_change_autorun(instance, show);
  if (!instance.run_mode()) return;

  switch_disabled_or_not(instance);
  name_fields(instance, canvas);
  register_focus(instance, canvas);
  canvas.on('focus', () => has_focus.set(true));
  canvas.on('blur', () => has_focus.set(false));
  canvas.on('click', (event) => event.stopPropagation());
  instance.on_message('set_focus', () => list.focus());
  canvas.on('change', () => {
    const stored = JSON.parse(list.value);
    const choice = [PLACEHOLDER, BLANK].includes(stored) ? null : rehydrate_dropdown_value(stored);
    instance.message('user_submit', choice);
    show(choice);
  });
}
