/** Settings that limit how deep workflows may start each other. */
export const MAX_RECURSIVE_WORKFLOW_DEPTH_LIVE = 'max_recursive_workflow_depth_live';
export const MAX_RECURSIVE_WORKFLOW_DEPTH_TEST = 'max_recursive_workflow_depth_test';

/** Where an uncaught error of a workflow arose. */
export const ERROR_SOURCES = {
  GENERAL_WORKFLOW: 'general_workflow',
  ELEMENT_WORKFLOW: 'element_workflow',
  ELEMENT: 'element',
} as const;
export type ErrorSource = (typeof ERROR_SOURCES)[keyof typeof ERROR_SOURCES];

/** What an event for unhandled errors may catch, with the captions that the owner chooses from. */
export const ERROR_CATCHER_TYPES: ReadonlyMap<string, string> = new Map([
  ['all_wf_errors', 'Any workflow error'],
  ['element_wf_errors', 'Element workflow errors only'],
]);

export const DEFAULT_CATCHER_TYPE = 'element_wf_errors';

export const CAUGHT_ERROR_SOURCES: ReadonlyMap<string, readonly ErrorSource[]> = new Map([
  ['all_wf_errors', ['general_workflow', 'element_workflow', 'element']],
  ['element_wf_errors', ['element_workflow', 'element']],
]);

/** Shown to the user when the server could not do its part of a workflow. */
export const WORKFLOW_FAILED_SERVERSIDE =
  "We weren't able to complete your action.  Please try again...";

/** Failures that need no report when the user did not cause the run. */
export const ALLOWED_WORKFLOW_FAILURES: readonly string[] = [WORKFLOW_FAILED_SERVERSIDE];

const LETTERS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'];
const DIGITS = [...'0123456789'];
const FUNCTION_KEYS = ['F1', 'F2', 'F3', 'F4', 'F5', 'F6', 'F7', 'F8', 'F9', 'F10', 'F12'];

/** What a physical key is called in front of people. F11 belongs to the browser. */
export const KEY_CODE_TO_CHAR: ReadonlyMap<string, string> = new Map([
  ...LETTERS.map((letter) => [`Key${letter}`, letter] as const),
  ...FUNCTION_KEYS.map((key) => [key, key] as const),
  ...DIGITS.map((digit) => [`Numpad${digit}`, `${digit}(Numpad)`] as const),
  ['Backspace', 'Backspace'],
  ['Tab', 'Tab'],
  ['BracketLeft', '['],
  ['BracketRight', ']'],
  ['Backslash', '\\'],
  ['Semicolon', ';'],
  ['Quote', "'"],
  ['Comma', ','],
  ['Period', '.'],
  ['Slash', '/'],
  ['Space', 'Spacebar'],
  ['Backquote', '`'],
  ['Minus', '-'],
  ['Equal', '='],
  ['CapsLock', 'Caps Lock'],
  ['ArrowDown', 'Down Arrow'],
  ['ArrowUp', 'Up Arrow'],
  ['ArrowLeft', 'Left Arrow'],
  ['ArrowRight', 'Right Arrow'],
  ['Enter', 'Enter'],
  ['Escape', 'Esc'],
  ['PageUp', 'PageUp'],
  ['PageDown', 'PageDown'],
  ['Delete', 'Delete'],
  ['NumpadAdd', '+'],
  ['NumpadEnter', 'Enter'],
  ['NumpadDecimal', '.(Numpad)'],
  ['NumpadDivide', '/(Numpad)'],
  ['NumpadMultiply', '*(Numpad)'],
  ['NumpadSubtract', '-'],
]);
