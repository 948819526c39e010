/*
 * Checks how the values that a workflow run has read are kept, copied, sent to the server and
 * refreshed by its actions. The first tests work on a bare FrozenState, and the later ones run
 * whole workflows in an app made by open_workflows, looking at page states, at the events that ran
 * or at the first request sent. Elements are given their values before the run starts, since what
 * a workflow asks of them is read ahead, before its first action. The last test steers uploads and
 * a fake clock by hand, so the order of its lines matters.
 */
import { expect, test, vi } from 'vitest';
import { value } from '../../../example/app/stored_forms';
import { actions, open_workflows, set_state, workflow } from '../../../test/workflows';

// Hoisted above the imports, since the modules below may look at these globals as soon as they are
// loaded. An ordinary statement here would run after all of them.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '@/core/core_elements';
import { ESTATE_PREFIX, NULL_VALUE_TO_REGISTER } from '@/constants/hydration';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import type { StartingContext, WorkflowRunContext } from '@/lang/contracts/workflow_run';
import { frozen_value } from '@/lang/evaluation/frozen_values';
import * as ktypes from '@/lang/ktypes';
import { PromiseClass } from '@/u/shared/async/k_async';
import type { Action } from './Action';
import { FrozenState } from './FrozenState';
import { begin_upload, end_upload } from './uploads_underway';

/**
 * Gives a new object at each call, because the FrozenState constructor writes itself into the
 * context that it gets. Two states made from one context would leave only the later one in it.
 */
const context = (): StartingContext => ({ element: undefined });
/**
 * Gives the value and how often it had to be worked out: 0 means that the stored one was served, 1
 * that compute was called.
 */
const read = (state: FrozenState, key: string, is_client_state = false) => {
  const compute = vi.fn(() => 'computed');
  const result = frozen_value(state, key, {}, ktypes.get('text'), () => is_client_state, compute);
  return [result, compute.mock.calls.length];
};

test('a copy goes its own way', () => {
  const state = new FrozenState(context());
  state.set('a', 1);
  const copied = context();
  const copy = state.clone(copied);
  // The constructor has entered the copy here, so evaluation with this context reads the copy and
  // not the state it was made from.
  expect(copied.frozen_state).toBe(copy);
  copy.set('a', 2);
  copy.set('b', 2);
  // The 1 shows that the entry for a was copied, and the false that the two maps are separate.
  expect([state.get('a'), state.has_key('b'), copy.get('a')]).toEqual([1, false, 2]);
});

test('stored and read back, it has the same values, to be checked before they are used', () => {
  // Needed for the reading back: get rehydrates an outside value with the database that or_throw()
  // gives.
  open_workflows({});
  const state = new FrozenState(context());
  state.set('user', { name: 'Ann', born: new Date(5) });
  state.trust('user');
  state.set(`${ESTATE_PREFIX}group`, { group_data: 'Emma' });
  // The trip through JSON text makes sure that nothing survives by being the same object. The date
  // comes back as its number, 5.
  const stored = JSON.parse(JSON.stringify(state.serialize()));
  const other = FrozenState.deserialize(context(), stored);
  expect(other.get('user')).toEqual({ name: 'Ann', born: 5 });
  // Trust is not part of what serialize writes. A deserialized entry starts with its dehydrated
  // value alone, however it was marked before.
  expect(other.is_trusted('user')).toBe(false);
  // A key with the estate prefix leaves the values and becomes an element state under the rest of
  // its name, with each field wrapped as { value }.
  expect(other.element_state).toEqual({ group: { group_data: { value: 'Emma' } } });
  expect(read(other, 'user')).toEqual(['computed', 1]);
});

test('what the server tells is worked out again, unless only a client knows it', () => {
  const state = new FrozenState(context());
  state.set('told', 'by the server');
  // Has to come first: the read after it replaces the server's value. This one serves the value as
  // it is and does not make it trusted.
  expect(read(state, 'told', true)).toEqual(['by the server', 0]);
  expect(read(state, 'told')).toEqual(['computed', 1]);
  // The value worked out a line earlier was kept as trusted, so compute is not called again.
  expect(read(state, 'told')).toEqual(['computed', 0]);
});

test('later actions see what an action has given and changed', () => {
  open_workflows({});
  const state = new FrozenState(context());
  for (const key of ['stale', 'emptied', 'changed']) state.set(key, 'old');
  // Has just the three methods that update_from_action calls.
  const action = {
    id: () => 'step',
    return_ktype: () => ({ id: () => 'text' }),
    get_data_to_refresh: () => ({
      stale: null,
      emptied: NULL_VALUE_TO_REGISTER,
      changed: 'new',
    }),
  } as unknown as Action;
  const properties = new PromiseClass(undefined, 'properties');
  state.update_from_action(action, 'result', properties, {} as WorkflowRunContext);
  // The result and its type are there while the properties are still pending. The three old keys
  // change only after these resolve.
  expect([state.get('PreviousStep_step'), state.get('PreviousStep_step_ktype')]).toEqual([
    'result',
    'text',
  ]);
  // Nothing is awaited after this, so the reads below rely on the refresh having run within
  // resolve().
  properties.resolve();
  expect(read(state, 'stale')).toEqual(['computed', 1]);
  // The marker stores a real null, which is served without computing. A plain null, as for stale,
  // removes the entry instead.
  expect(read(state, 'emptied')).toEqual([null, 0]);
  expect(read(state, 'changed')).toEqual(['new', 0]);
});

const typed = (element_id: string, ...messages: string[]) =>
  value('GetElement', { element_id }, ...messages.map((name) => ({ name })));
const states = { copy: 'text', valid: 'boolean' };
/**
 * The reset stands before the copy on purpose: a value read only when set_state runs would be
 * empty by then.
 */
const reset_and_copy = actions(['ResetInputs'], set_state('copy', typed('title', 'get_data')));

test('what was typed is kept for the run, also when an action resets the input', async () => {
  const {
    find,
    run,
    read: state,
  } = open_workflows(
    { save: workflow('CustomEvent', {}, reset_and_copy) },
    { states, elements: { title: { type: 'Field' } } },
  );
  const title = find('title');
  title.state('value', 'Emma');
  await run('save');
  expect(title.state('value')).toBe('');
  expect(state('copy')).toBe('Emma');
});

test('the server learns what the workflow reads of elements, also in what it triggers', async () => {
  const { page, find, run, requests } = open_workflows(
    {
      save: workflow('CustomEvent', {}, actions(['TriggerCustomEvent', { custom_event: 'make' }])),
      make: workflow(
        'CustomEvent',
        {},
        actions([
          'NewThing',
          {
            thing_type: 'custom.book',
            initial_values: { 0: { key: 'x', value: typed('pin', 'get_data') } },
          },
        ]),
      ),
    },
    {
      elements: { pin: { type: 'Field', properties: { secret: true } }, unread: { type: 'Field' } },
    },
  );
  const pin = find('pin');
  pin.state('value', '1234');
  await run('save');
  const { values, element_state, other_data } = requests[0]?.calls[0]?.client_state ?? {};
  expect(Object.values(values ?? {})).toContain('1234');
  // The page is there because get_client_state dehydrates the context's element. The field named
  // unread is missing, as no step asks for it. Both sides are sorted, since the order of keys does
  // not matter.
  expect(Object.keys(element_state ?? {}).sort()).toEqual(
    [page.dehydrate(), pin.dehydrate()].sort(),
  );
  expect(other_data?.secure_list).toEqual(['1234']);
});

test('the server learns about which thing the page is, and where the phone is, also in what is triggered', async () => {
  const initial_values = {
    0: { key: 'book', value: value('CurrentPageItem') },
    1: { key: 'width', value: value('PageData', { name: 'Current Page Width' }) },
  };
  const { page, run, requests } = open_workflows(
    {
      save: workflow('CustomEvent', {}, actions(['TriggerCustomEvent', { custom_event: 'make' }])),
      make: workflow(
        'CustomEvent',
        {},
        actions(['NewThing', { thing_type: 'custom.book', initial_values }]),
      ),
    },
    { lib: { pageparam: { get: () => 'Emma' } } },
  );
  // Set before the run, since the width is frozen when the workflows are read ahead. It is stored
  // under its PageData key, from where get_client_state copies it to other_data.
  page.state('current_width', 390);
  await run('save');
  expect(requests[0]?.calls[0]?.client_state).toMatchObject({
    values: { CurrentPageItem: 'Emma' },
    other_data: { 'Current Page Width': 390 },
  });
});

// Secrets are collected before visibility is looked at, so a hidden input that is skipped for
// validity still gets its value onto the list.
test('what a hidden password input holds is kept out of logs, too', async () => {
  const { find, run, requests } = open_workflows(
    {
      save: workflow(
        'CustomEvent',
        {},
        actions(set_state('copy', typed('pin', 'get_data')), [
          'NewThing',
          { thing_type: 'custom.book' },
        ]),
      ),
    },
    {
      states,
      elements: { pin: { type: 'Field', properties: { secret: true, is_visible: false } } },
    },
  );
  find('pin').state('value', '1234');
  await run('save');
  expect(requests[0]?.calls[0]?.client_state.other_data.secure_list).toEqual(['1234']);
});

// Each row gives a name, the condition of the copying step, whether the field is visible, and the
// ids of the events that run. Only the first row relies on the empty field: asking about validity,
// or hiding the field, keeps it from stopping the workflow.
test.each([
  ['reads an invalid input', typed('title', 'get_data'), true, []],
  ['asks whether it is valid', typed('title', 'isnt_valid'), true, ['check']],
  ['reads one that is hidden', typed('title', 'get_data'), false, ['check']],
])('a workflow that %s: what runs', async (_, condition, is_visible, ran) => {
  const { find, run } = open_workflows(
    { check: workflow('CustomEvent', {}, actions(set_state('copy', condition))) },
    { states, elements: { title: { type: 'Field', properties: { is_visible } } } },
  );
  find('title').state('value', '');
  const events = await run('check');
  expect(events.map((event) => event.id())).toEqual(ran);
});

const copy_file = set_state('copy', typed('file', 'get_data'));
/**
 * Asking for this marks the input as one whose progress the workflow handles itself, so the run
 * does not wait for its file.
 */
const is_loading = typed('file', 'get_loading_status');

test('a workflow waits for a file on its way, however long that takes, and never goes without it', async () => {
  vi.useFakeTimers();
  const { engine, find, run, read } = open_workflows(
    {
      send: workflow('CustomEvent', {}, actions(copy_file)),
      cope: workflow(
        'CustomEvent',
        { condition: is_loading },
        actions(copy_file, set_state('told', is_loading)),
      ),
    },
    {
      states: { copy: 'text', told: 'boolean' },
      elements: { file: { type: 'FileInput' } },
      definitions: { 'Element:FileInput': registered_elements.FileInput },
    },
  );
  const file = find('file');
  file.state('value', 'old.pdf');
  file.state('loading', true);
  begin_upload(file);
  const sent = run('send');
  // That is 300 seconds, ten times the 30 that elements may take to become readable. Waiting for a
  // file must not use up that limit.
  await vi.advanceTimersByTimeAsync(300_000);
  expect([sent.inspect().state, read('copy')]).toEqual(['pending', undefined]);
  // The waiting run has added the end of the upload as a key here, so the page counts as unsaved
  // until the file has arrived.
  expect(engine.all_changes_saved.is_turned()).toBe(false);

  // Who asks whether it is loading knows what he does.
  await run('cope');
  expect([read('copy'), read('told')]).toEqual(['old.pdf', true]);

  // The new name is written by tell, so the waiting send must copy new.pdf and not the old.pdf
  // that it could have read at its start.
  end_upload(file, true, { tell: () => file.state('value', 'new.pdf') });
  await vi.advanceTimersByTimeAsync(10);
  expect((await sent).map((event) => event.id())).toEqual(['send']);
  expect([read('copy'), engine.all_changes_saved.is_turned()]).toEqual(['new.pdf', true]);

  begin_upload(file);
  const lost = run('send');
  // The upload ends without arriving while the run waits for it. That makes the input count as
  // invalid, and the run gives no events.
  end_upload(file, false);
  await vi.advanceTimersByTimeAsync(10);
  expect(await lost).toEqual([]);
  // Pressed again, it is sent as it stands.
  expect(await run('send')).toHaveLength(1);

  begin_upload(file);
  // Begins and ends the upload in one go, so no timer has to be advanced before the file is there.
  const send_again = () => {
    begin_upload(file);
    end_upload(file, true, { tell: () => file.state('value', 'late.pdf') });
  };
  // The test itself does not call send_again. The copy can become late.pdf only if the next run
  // does so before it reads the input.
  end_upload(file, false, { send_again });
  await run('send');
  expect(read('copy')).toBe('late.pdf');
  vi.useRealTimers();
});
