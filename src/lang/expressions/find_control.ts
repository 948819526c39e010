/*
 * Brings a property's control into reach and passes it to a callback, changing tabs or opening
 * dialogs on the way. Each move waits for the page to show its effect and then starts the search
 * again. It ends with the control, with an empty callback once both Visual and Interaction have
 * been tried, or with an error when a move shows no effect in time.
 */
import {
  HIDDEN_PROPS,
  PROPERTY_NAME,
  RELATED_PROPS,
  TRIGGER_FOR,
} from '@/constants/editor_navigation';

type Found = (control?: HTMLElement) => void;

const WAIT_MS = 10;
/**
 * Twenty waits of 10 ms give each step at least 200 ms before it fails.
 */
const WAITS = 20;

const has = (attribute: string, value: string) => `[data-${attribute}=${JSON.stringify(value)}]`;
/**
 * The ~= operator matches one whole word in a space-separated list, so 'color' doesn't match
 * 'color-end'.
 */
const lists = (attribute: string, value: string) => `[data-${attribute}~=${JSON.stringify(value)}]`;

function control_of(name: string, scope: ParentNode): HTMLElement | null {
  const selectors = [
    has(PROPERTY_NAME, name),
    lists(RELATED_PROPS, name),
    lists(HIDDEN_PROPS, name),
  ];
  // Order matters: a control that carries the name itself wins over one that merely lists it.
  for (const selector of selectors) {
    const control = scope.querySelector<HTMLElement>(selector);
    if (control) return control;
  }
  return null;
}

/**
 * Finds the control of a property in the editor's property panel: it may lie on another tab, or in
 * a dialog that another control opens.
 */
export async function find_control(
  name: string,
  found: Found,
  scope: ParentNode = document,
  is_last_tab = false,
): Promise<void> {
  const until = async (condition: () => unknown) => {
    for (let waits = 0; !condition(); waits++) {
      if (waits === WAITS) throw new Error(`Could not navigate to ${name}!`);
      await new Promise((resolve) => setTimeout(resolve, WAIT_MS));
    }
  };
  const is_selected = (tab: string) =>
    document.querySelector(`${has('tab-name', tab)}[aria-selected="true"]`);
  const select = async (tab: string) => {
    document.querySelector<HTMLElement>(has('tab-name', tab))?.click();
    await until(() => is_selected(tab));
  };

  if (is_selected('Conditional')) {
    await select('Visual');
    return find_control(name, found, scope, is_last_tab);
  }
  const control = control_of(name, scope);
  if (control) return found(control);

  const trigger = scope.querySelector<HTMLElement>(lists(TRIGGER_FOR, name));
  if (trigger) {
    trigger.scrollIntoView();
    if (trigger.dataset.requiresMousedown === 'true') {
      trigger.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
    } else trigger.click();
    const dialog = trigger.dataset.dialogName;
    const opened = () =>
      control_of(name, document) ?? (dialog && document.querySelector(has('name', dialog)));
    await until(opened);
    // The dialog may lie outside the old scope, so the search restarts over the whole document.
    return find_control(name, found);
  }

  if (is_last_tab) return found();
  await select(is_selected('Visual') ? 'Interaction' : 'Visual');
  return find_control(name, found, scope, true);
}
