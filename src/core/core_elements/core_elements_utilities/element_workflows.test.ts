/*
 * Presses a button in a small app built from stored workflows and checks what run_element_workflow
 * lets through and who hears of a failure. Each test calls open, which makes a fresh page with the
 * states count and told, and then starts presses through the returned press. Tests that need a
 * workflow still running put the Hold action in it and settle the shared promise held themselves.
 * What ran is read from count and told, what the user saw from the mocked alert.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { type Stored, value } from '../../../../example/app/stored_forms';
import { actions, open_workflows, set_state, state, workflow } from '../../../../test/workflows';

// Hoisted above the imports, because the element modules below are loaded before ordinary
// statements run and would miss these globals.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import { register_logger } from '@/logger';
import * as dialogs from '@/platform/alert';
import { PromiseClass } from '@/u/shared/async/k_async';
import { DeprecatedVersionError, UserError } from '@/u/shared/errors';
import { run_element_workflow } from './element_workflows';

const alerts = vi.spyOn(dialogs, 'alert').mockImplementation(() => {});
beforeEach(() => {
  register_logger({ log() {} });
  alerts.mockClear();
});

const on = (type: string, properties: Stored, ...steps: Parameters<typeof actions>) =>
  workflow(type, { element_id: 'button', ...properties }, actions(...steps));
const count = set_state('count', state('count', { name: 'plus', args: 1 }));

/** The first action of the workflows under test, which ends when the test wants it. */
let held: PromiseClass<void>;
const hold: ActionDefinition = {
  field_names: {},
  // Looks held up when the action runs, so it gets the promise of the latest open; a rejection is
  // handed on as the action's error.
  run: (_action, _properties, _context, callback) => held.callback((error) => callback(error)),
};

function open(workflows: Record<string, AuthorValue>, button: object = {}, elements = {}) {
  held = new PromiseClass<void>(undefined, 'the test');
  const opened = open_workflows(workflows, {
    states: { count: 'number', told: 'text' },
    elements: { button: { type: 'Button', properties: button }, ...elements },
    definitions: { 'Element:Button': registered_elements.Button, 'Action:Hold': hold },
  });
  // The starting point for the plus 1 steps: a count of 2 at the end means two runs.
  opened.page.state('custom.count_', 0);
  const pressed = opened.find('button');
  return { ...opened, pressed, press: () => run_element_workflow(pressed, 'ButtonClicked') };
}

test('a button that is busy takes no second press; afterwards it does', async () => {
  const { press, read, pressed } = open({ click: on('ButtonClicked', {}, count, ['Hold']) });
  const first = press();
  expect(press()).toBe(undefined);
  // As a plugin it neither looks at force_pressed nor sets it, so it runs beside the first press:
  // count goes from 1 to 2, and the refused press adds nothing.
  const by_plugin = run_element_workflow(pressed, 'ButtonClicked', null, null, undefined, true);
  held.resolve();
  await Promise.all([first, by_plugin]);
  expect(read('count')).toBe(2);
  await press();
  expect(read('count')).toBe(3);
});

test('a disabled button runs nothing, and is pressed again when it no longer is', async () => {
  const { press, read, page } = open(
    { click: on('ButtonClicked', {}, count) },
    { button_disabled: state('told', { name: 'is_not_empty' }) },
  );
  // Any text makes is_not_empty true and so disables the button; null further down enables it
  // again.
  page.state('custom.told_', 'wait');
  expect(await press()).toBe(undefined);
  expect(read('count')).toBe(0);
  page.state('custom.told_', null);
  await press();
  expect(read('count')).toBe(1);
});

/**
 * Reading the input's data by GetElement is what makes the check before a run look at that input.
 */
const typed = (element_id: string) =>
  set_state('told', value('GetElement', { element_id }, { name: 'get_data' }));
const at = (top: number, left: number) => ({ type: 'Field', properties: { top, left } });

// An input takes over when its top is smaller and its left is not greater. Against 9,9 the place
// 0,0 wins (0 < 9, 0 <= 9), 0,20 loses by its left (20 > 9) and 20,0 by its top.
test.each([
  ['the first', at(9, 9), at(20, 0), 'one'],
  ['one above and to the left', at(9, 9), at(0, 0), 'two'],
  ['not one above and to the right', at(9, 9), at(0, 20), 'one'],
])('of two invalid inputs %s gets the focus, and nothing runs', async (_, one, two, chosen) => {
  const { press, read, find } = open(
    { click: on('ButtonClicked', {}, count, typed('one'), typed('two')) },
    {},
    { one, two },
  );
  expect(await press()).toBe(true);
  expect(read('count')).toBe(0);
  const focused = ['one', 'two'].filter((id) => find(id).state('is_focused'));
  expect(focused).toEqual([chosen]);
  // Both inputs show that they are invalid, though one of them gets the focus.
  expect(find('two').state('display_invalid')).toBe(true);
});

test('an input counts where a triggered workflow reads it, not where a condition fails', async () => {
  const trigger: [string, object] = ['TriggerCustomEvent', { custom_event: 'inner' }];
  const elements = { one: at(0, 0) };
  const inner = workflow('CustomEvent', {}, actions(typed('one')));
  // The click reads no input itself; the one read in the triggered workflow is enough to hold it
  // back.
  const blocked = open({ click: on('ButtonClicked', {}, trigger as never), inner }, {}, elements);
  expect(await blocked.press()).toBe(true);
  const workflows = {
    click: on('ButtonClicked', {}, count),
    off: on('ButtonClicked', { condition: false }, typed('one')),
  };
  // The workflow with the false condition drops out before its inputs are collected, so the
  // invalid input doesn't stop the other one.
  const free = open(workflows, {}, elements);
  await free.press();
  expect(free.read('count')).toBe(1);
});

const message = value('CurrentWorkflowItem', { param_id: '_LEGACY_' }, { name: 'code' });
const on_error = (properties: Stored) => on('OnError', properties, set_state('told', message));
const catcher = (type: string, properties: Stored) =>
  workflow(type, properties, actions(set_state('told', 'caught')));

// Each row gives the workflows that listen, what told holds afterwards and how many alerts appear.
// An OnError workflow whose condition fails counts as not having run, so the page is next.
test.each([
  ["the element's own workflow", { own: on_error({}) }, 'BAD_LUCK', 0],
  [
    'the page, when that one does not run',
    { own: on_error({ condition: false }), page: catcher('OnPageError', {}) },
    'caught',
    0,
  ],
  [
    'the user, when nobody else does',
    { page: catcher('OnPageError', { condition: false }) },
    undefined,
    1,
  ],
])('%s hears of an error', async (_, more, told, shown) => {
  const { press, read, page, pressed } = open({
    click: on('ButtonClicked', {}, ['Hold']),
    ...more,
  });
  page.register_workflows(page.element.events());
  const pressing = press();
  held.reject(new UserError('BAD_LUCK', 'What bad luck'));
  // Whoever awaits the press gets the error even when a workflow has handled it.
  await expect(pressing).rejects.toThrow('BAD_LUCK');
  // Polled, because the button is released after the error handling, which can end later than the
  // press itself.
  await expect.poll(() => pressed.state('force_pressed')).toBe(false);
  expect(read('told')).toBe(told);
  expect(alerts.mock.calls).toEqual(shown ? [['What bad luck']] : []);
  page.destroy();
});

test('of an outdated app its own view tells, not an alert', async () => {
  const { press, pressed } = open({ click: on('ButtonClicked', {}, ['Hold']) });
  const pressing = press();
  held.reject(new DeprecatedVersionError('too old'));
  await expect(pressing).rejects.toThrow('too old');
  expect(pressed.state('force_pressed')).toBe(false);
  expect(alerts).not.toHaveBeenCalled();
});
