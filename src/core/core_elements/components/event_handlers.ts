import { createEffect, onCleanup } from 'solid-js';
import { CLICKABLE_ELEMENT } from '@/constants/runmode';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { on_property_change } from '@/lang/evaluation/element_eval';
import { is_composing } from '@/u/client/dom';
import { debounce } from '@/web/debounce';
import { write_markup } from '@/web/elements/author_markup';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { run_element_workflow_if_debugger_allow } from '../core_elements_utilities/element_workflows';
import { record_of } from '../shared/inputs/record';
import { begin_typing } from '../shared/inputs/states';
import { only_shows } from '../shared/pressable';
import { createWatcher } from './autorun_hooks';

/*
 * What a component's node does when its user points, clicks and types. Each is called once, with the
 * node and a function that gives what it needs.
 */

type Getter<T> = () => T;

const OUTLINE = 'show-outline';

/** A click on the element runs its workflows. */
export function defaultEventHandlers(node: HTMLElement, get: Getter<ElementInstance>): void {
  const instance = get();
  const { element } = instance;
  if (!instance.run_mode()) return;
  if (!element.get_related_workflows('ButtonClicked').to_array().length) return;
  const { change_cursor_style_if_clickable, specific_click_handler } = element.E;
  if (change_cursor_style_if_clickable) {
    node.classList.add(CLICKABLE_ELEMENT);
    // Of a list its cells are pressed, but for those of older pages.
    const is_list = element.draws_own_children();
    if (!is_list || !element.is_responsive_v1()) press_by_keys(node, instance, element);
  }
  node.addEventListener('focus', () => node.classList.add(OUTLINE));
  node.addEventListener('blur', () => node.classList.remove(OUTLINE));
  if (specific_click_handler) return;
  node.addEventListener('click', (event) => {
    node.classList.remove(OUTLINE);
    run_element_workflow_if_debugger_allow(instance, 'ButtonClicked', event);
  });
}

/** These the browser lets people reach and press. */
const CONTROLS = 'a, button, input, select, textarea';

/**
 * Lets people reach the node by the Tab key, and press it by others. To screen readers it is a button,
 * unless it is something else, as the row of a table, or holds other controls: they would be silent.
 */
export function press_by_keys(
  node: HTMLElement,
  instance: ElementInstance,
  element: GenericElement,
): void {
  const is_control = node.matches(CONTROLS);
  on_property_change(instance, 'button_disabled', (is_disabled) => {
    if (is_disabled) node.setAttribute('aria-disabled', 'true');
    else node.removeAttribute('aria-disabled');
    // On older pages the keyboard follows an order of its own.
    if (!is_control) node.tabIndex = is_disabled ? -1 : (instance.state('tab_index') ?? 0);
  });
  if (is_control) return;
  const is_list = instance.element.draws_own_children();
  if (!is_list && !node.hasAttribute('role') && only_shows(element))
    node.setAttribute('role', 'button');
  node.addEventListener('keydown', (event) => {
    const { key, target, repeat } = event;
    if (target !== node || repeat || (key !== 'Enter' && key !== ' ')) return;
    // Else the page would scroll.
    event.preventDefault();
    node.click();
  });
}

const is_multi_line = (field: HTMLElement) => field.classList.contains('MultiLineInput');

/** Enter in the field clicks the one visible element whose workflows read the field. */
export function enterHandler(
  field: HTMLElement,
  get: Getter<readonly [instance: ElementInstance, needs_modifier: boolean]>,
): void {
  const [instance] = get();
  const button = createWatcher(() => reader_of(instance));
  createEffect(() => {
    const found = button();
    if (!found) return;
    const press = (event: KeyboardEvent) => {
      if (event.key !== 'Enter' || event.shiftKey || is_composing(event)) return;
      const [, needs_modifier] = get();
      if (needs_modifier && !(event.metaKey || event.ctrlKey)) return;
      const node = found.drawn_node;
      if (!is_multi_line(field)) field.blur();
      if (!node?.is(':visible')) return;
      field.blur();
      node.trigger('click');
    };
    field.addEventListener('keydown', press);
    onCleanup(() => field.removeEventListener('keydown', press));
  });
}

/** Nothing when there are several. */
function reader_of(instance: ElementInstance): WebElementInstance | undefined {
  const id = instance.element_id();
  const found = new Set<ElementInstance>();
  for (const workflow of instance.element.get_visible_workflows?.() ?? []) {
    if (!workflow.find_expressions(`GetElement.element_id=${id}`).length) continue;
    const reader = instance.find_instance_by_id(workflow.element_id());
    if (reader?.is_visible()) found.add(reader);
  }
  return found.size === 1 ? ([...found][0] as WebElementInstance) : undefined;
}

const WAIT_FOR_CHANGE = 50;
const WHILE_TYPING = 1500;
/** Each question about an address costs the app's owner. */
const WHILE_TYPING_ADDRESS = 3000;

/** Of one character, or one that takes some away. On the way through a form others are pressed. */
const WRITES = /^(.|Backspace|Delete|Unidentified|Process)$/u;

/** Has all fields tell at once what was typed: the page may be about to close. */
export const tell_all_typed = new Set<() => void>();

/** Tells the element what its user types, not at each key, and that he is done. */
export function inputChangeKeyupHandlers(
  field: HTMLInputElement | HTMLTextAreaElement,
  get: Getter<readonly [instance: ElementInstance, read_value: () => AuthorValue]>,
): void {
  const [instance, read_value] = get();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let has_typed = false;
  let is_let_go = false;

  const tell_change = () => {
    instance.clearTimeout(timer);
    timer = undefined;
    instance.message('user_change', read_value());
    record_of(instance).typing = undefined;
  };
  const tell_typed = () => {
    if (timer !== undefined) tell_change();
  };
  const submit = () => {
    has_typed = false;
    instance.message('user_submit', read_value());
  };
  const submit_soon = debounce(submit, { wait: WAIT_FOR_CHANGE });
  const wait = () => {
    if (instance.get_static_property('content_format') === 'geographic_address') {
      return WHILE_TYPING_ADDRESS;
    }
    return field.value.length < 2 ? 0 : WHILE_TYPING;
  };
  const type = () => {
    has_typed = true;
    begin_typing(instance, tell_typed);
    instance.clearTimeout(timer);
    timer = instance.setTimeout(tell_change, wait());
  };
  for (const event of ['input', 'paste']) field.addEventListener(event, type);
  field.addEventListener('keydown', (given) => {
    const event = given as KeyboardEvent;
    const { key, ctrlKey, metaKey } = event;
    // What a shortcut writes comes as input.
    if (WRITES.test(key) && !ctrlKey && !metaKey) type();
    else if (key === 'Enter' && !is_multi_line(field) && !is_composing(event)) field.blur();
  });
  field.addEventListener('focus', () => instance.state('is_focused', true));
  field.addEventListener('change', () => {
    if (!is_let_go) submit_soon();
  });
  field.addEventListener('blur', () => {
    instance.state('is_focused', false);
    if (has_typed) submit();
    submit_soon.flush();
    tell_typed();
  });
  // By now the element has what was typed. Whoever types on would write into a thing that he didn't choose.
  instance.on_message('reset_input', (is_for_another) => {
    has_typed = false;
    submit_soon.cancel();
    is_let_go = true;
    if (is_for_another) field.blur();
    is_let_go = false;
  });
  // Who leaves the page in the middle of a word loses none.
  const finish = () => {
    submit_soon.cancel();
    tell_typed();
    if (has_typed) submit();
  };
  tell_all_typed.add(finish);
  instance.on_destroy(() => {
    tell_all_typed.delete(finish);
    finish();
  });
}

/** Writes an author's own markup into the node, and runs the scripts in it. */
export function jqueryHTML(node: HTMLElement, get_html: Getter<string>): void {
  let written: string | undefined;
  createEffect(() => {
    const html = get_html();
    if (html === written) return;
    written = html;
    write_markup(node, html);
  });
}
