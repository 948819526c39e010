/*
 * Plays wishes and the library's reports to a sheet's presence, and checks which calls reach the
 * sheet. The back button is replaced by a list of answers that the presences enter and leave, and
 * that the last test asks from newest to oldest.
 */
import { expect, test, vi } from 'vitest';

/**
 * Hoisted, because the mock's factory runs before the module's ordinary constants exist.
 */
const pressed = vi.hoisted(() => [] as (() => boolean)[]);
vi.mock('@/platform/back_button', () => ({
  watch_back_button(answer: () => boolean) {
    pressed.push(answer);
    return () => pressed.splice(pressed.indexOf(answer), 1);
  },
}));

import { SheetPresence } from './sheet_presence';

/** The steps are wishes, and what the library tells of the sheet. */
const steps = {
  show: (presence: SheetPresence) => presence.show(),
  hide: (presence: SheetPresence) => presence.hide(),
  settled: (presence: SheetPresence) => presence.has_settled(),
  gone: (presence: SheetPresence) => void presence.has_closed(),
};

// A hide while the sheet is opening only changes the wish; dismissing waits until it has settled.
// A show while it is closing waits for it to be gone.
test.each<[string, (keyof typeof steps)[], told: string[]]>([
  ['is dismissed when it is open', ['show', 'settled', 'hide'], ['present', 'dismiss']],
  ['stands open before it is dismissed', ['show', 'hide'], ['present']],
  ['is dismissed then', ['show', 'hide', 'settled'], ['present', 'dismiss']],
  ['stays when the wish returns', ['show', 'hide', 'show', 'settled'], ['present']],
  [
    'opens again once it is gone',
    ['show', 'settled', 'hide', 'show', 'gone'],
    ['present', 'dismiss', 'present'],
  ],
  ['stays away when the user closes it', ['show', 'settled', 'gone', 'hide'], ['present']],
])('a sheet %s', (_, taken, told) => {
  const calls: string[] = [];
  const presence = new SheetPresence(() => ({
    present: () => calls.push('present'),
    dismiss: () => calls.push('dismiss'),
  }));
  for (const step of taken) steps[step](presence);
  expect(calls).toEqual(told);
  // Takes its answer off the list, which the next test shares.
  presence.leave();
});

test('the back button closes the sheet that opened last, then it is for others', () => {
  const dismiss = vi.fn();
  const [first, second] = ['first', 'second'].map((name) => {
    const presence = new SheetPresence(() => ({ present() {}, dismiss: () => dismiss(name) }));
    presence.show();
    presence.has_settled();
    return presence;
  }) as [SheetPresence, SheetPresence];
  // Stops at the first answer that is true, so one press closes one sheet.
  const press = () => pressed.toReversed().some((answer) => answer());
  expect(press()).toBe(true);
  expect(dismiss.mock.calls.flat()).toEqual(['second']);
  second.has_closed();
  expect(press()).toBe(true);
  first.has_closed();
  expect(press()).toBe(false);
  expect(dismiss.mock.calls.flat()).toEqual(['second', 'first']);
});
