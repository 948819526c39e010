// @vitest-environment happy-dom
import { createRoot } from 'solid-js';
import { beforeEach, expect, test, vi } from 'vitest';
import { inputChangeKeyupHandlers } from './event_handlers';

// From here time moves only when a test advances it, so the waits can be checked to the
// millisecond.
vi.useFakeTimers();
const told: unknown[][] = [];
/**
 * Holds just what the handlers call. The undefined static property keeps the field from counting
 * as an address, which would wait longer.
 */
const instance = {
  message: (...message: unknown[]) => told.push(message),
  state() {},
  get_static_property: (): unknown => undefined,
  setTimeout: (fn: () => void, wait: number) => setTimeout(fn, wait),
  clearTimeout: (id: never) => clearTimeout(id),
  on_message() {},
  // The list is declared further down, which works because this runs only once a field is opened.
  on_destroy: (fn: () => void) => ends.push(fn),
};
const ends: (() => void)[] = [];

function open_field(class_name = ''): HTMLInputElement {
  // A field must stand in the document to take focus, and without focus a later blur would fire no
  // event.
  const field = document.body.appendChild(document.createElement('input'));
  field.className = class_name;
  createRoot(() =>
    inputChangeKeyupHandlers(field, () => [instance as never, () => field.value] as const),
  );
  field.focus();
  return field;
}
function type(field: HTMLInputElement, text: string): void {
  field.value = text;
  field.dispatchEvent(new Event('input'));
}
beforeEach(() => {
  // Leaving the previous test's field may still tell something, so the list is emptied after it.
  (document.activeElement as HTMLElement | null)?.blur();
  told.length = 0;
});

test('the first letter is told at once, later ones when their writer pauses', () => {
  const field = open_field();
  type(field, 'a');
  vi.advanceTimersByTime(0);
  expect(told).toEqual([['user_change', 'a']]);
  type(field, 'ab');
  vi.advanceTimersByTime(1000);
  // This starts the wait of 1500 again, so nothing is told at 1500, but at 1000 + 1500.
  type(field, 'abc');
  vi.advanceTimersByTime(1499);
  expect(told).toHaveLength(1);
  vi.advanceTimersByTime(1);
  expect(told[1]).toEqual(['user_change', 'abc']);
});

test('who leaves the field is done, and each thing is told once', () => {
  const field = open_field();
  type(field, 'ab');
  field.blur();
  vi.advanceTimersByTime(5000);
  // Leaving submits first and then tells the pending change; that clears the timer, so the 5000
  // add nothing.
  expect(told).toEqual([
    ['user_submit', 'ab'],
    ['user_change', 'ab'],
  ]);
});

test('what was typed last is told before the element ends', () => {
  type(open_field(), 'ab');
  // The last function registered belongs to this field. Ending tells the change before the submit,
  // the reverse of leaving.
  ends.at(-1)?.();
  expect(told).toEqual([
    ['user_change', 'ab'],
    ['user_submit', 'ab'],
  ]);
});

test('changes that follow each other closely are one, and Enter leaves a field of one line', () => {
  const field = open_field();
  field.value = 'a';
  // The second change comes at 30 and restarts the wait of 50, so the one submit falls at 80.
  for (const _ of [1, 2]) {
    field.dispatchEvent(new Event('change'));
    vi.advanceTimersByTime(30);
  }
  vi.advanceTimersByTime(50);
  expect(told).toEqual([['user_submit', 'a']]);
  const enter = () => new KeyboardEvent('keydown', { key: 'Enter' });
  field.dispatchEvent(enter());
  expect(document.activeElement).not.toBe(field);
  const lines = open_field('MultiLineInput');
  lines.dispatchEvent(enter());
  expect(document.activeElement).toBe(lines);
});
