/*
 * Runs the server code of plugins and checks what goes into it, what comes back and how its
 * failures are told. Most tests go through run, which builds a server with one plugin and a
 * workflow of two steps: the plugin's action, then a note that stores its results. The note thus
 * shows what the action gave, and its absence that the workflow stopped there. Two tests call
 * run_in_worker directly, to choose the time limit or to see its error itself.
 */
import { expect, test } from 'vitest';
import type { PluginField, ReturnedField } from '@/lang/contracts/plugin_definition';
import { call, open_server_world } from '../../../test/server_world.ts';
import { actions, workflow } from '../../../test/workflows.ts';
import { type Stored, value } from '../../app/stored_forms.ts';
import { run_in_worker } from './plugin_worker.ts';

const user_types = {
  note: {
    fields: {
      text_text: { display: 'text', value: 'text' },
      due_date: { display: 'due', value: 'date' },
    },
  },
};
const of_type = (type: string) => ({
  name: type,
  caption: type,
  editor: 'DynamicValue',
  value: type,
});
const returned = (name: string, type: string): ReturnedField => ({
  name,
  caption: name,
  value: type,
});

/**
 * Gives each run a plugin id of its own, from which the names of its settings and secrets are
 * built too.
 */
let count = 0;
/** Runs a server action whose code is this, and then notes what it has given. */
async function run(fn: string, fields: Record<string, PluginField> = {}, properties: Stored = {}) {
  const id = `tools${++count}`;
  const result = (name: string) => value('PreviousStep', { action_id: 'act' }, { name });
  const note = {
    0: { key: 'text_text', value: result('words') },
    1: { key: 'due_date', value: result('due') },
  };
  // The values are filed under the plugin's id and the key's name, but the code reads them by
  // caption, as context.keys.Colour.
  const server = open_server_world({
    user_types,
    settings: { plugins: { [id]: '1.0.0' }, [`${id}_colour`]: 'red' },
    secrets: { [`${id}_secret`]: 'word of the shop' },
    plugins: {
      [id]: {
        human: 'Tools',
        dependencies: { plugin_api_version: '4' },
        shared_keys: {
          colour: { caption: 'Colour', type: 'client_safe' },
          secret: { caption: 'Secret', type: 'secure' },
        },
        plugin_actions: {
          act: {
            ...{ display: 'Act', type: 'server_side', fields, code: { server: { fn } } },
            return_value: { a: returned('words', 'text'), b: returned('due', 'date') },
          },
        },
      },
    },
    workflows: {
      go: {
        id: 'go',
        ...workflow(
          'ButtonClicked',
          {},
          actions(
            [`${id}-act`, properties, 'act'],
            ['NewThing', { thing_type: 'custom.note', initial_values: note }],
          ),
        ),
      },
    },
  });
  const { outcomes } = await server.start([call('go')]);
  // Undefined if the action failed, since the note is only made by the step behind it.
  const [made] = server.store.things('live', 'custom.note');
  return { outcome: outcomes?.[0] as Stored, note: made?.data };
}

test('the code of a server action is given dates and keys, and may take its time', async () => {
  // The worker is started with an empty environment, so HOME is undefined there. The date arrives
  // as a real Date at 5000, and one second more gives the 6000 that the note has to hold.
  const fn = `function(properties, context) {
    const words = context.keys.Colour + ' ' + typeof process.env.HOME;
    const due = new Date(properties.date.getTime() + 1000);
    return new Promise((resolve) => setTimeout(() => resolve({ words, due }), 20));
  }`;
  const date = value('DateTime', { parsed_date: 5000 });
  const { note } = await run(fn, { a: of_type('date') }, { a: date });
  expect(note).toMatchObject({ text_text: 'red undefined', due_date: 6000 });
});

test('no failure tells the phone a key of the plugin, however the code quotes it', async () => {
  const fn = `function(properties, context) {
    const key = context.keys.Secret;
    throw new Error(['Refused:', key, encodeURIComponent(key), btoa('me:' + key)].join(' '));
  }`;
  const { outcome } = await run(fn);
  const told = JSON.stringify(outcome);
  // Without this, a failure that lost its whole message would pass as well.
  expect(told).toContain('Refused:');
  // One to three characters between the words cover a plain space as well as %20.
  expect(told).not.toMatch(/of.{1,3}the|b2YgdGhl|9mIHRoZ|vZiB0aG/);
});

test('the owner of a plugin reads what this server does not give its code', async () => {
  // The missing member is undefined, so the code fails at get with a TypeError that does not name
  // the context. The worker notes each unknown member that was asked for and puts it before the
  // error.
  const code = 'return context.currentUser.get("email")';
  const job = { vars: 'properties, context', code, given: {}, keys: {} };
  await expect(run_in_worker(job)).rejects.toMatchObject({
    args: { display: expect.stringContaining('This server has no context.currentUser. TypeError') },
  });
});

test('code that never ends is ended', async () => {
  // The loop never gives way to a timer in its own thread, so the limit has to run in the server's
  // thread, which then terminates the worker. Here 200 ms are told as 0.2 seconds.
  const endless = { vars: '', code: 'while (true);', given: {}, keys: {} };
  await expect(run_in_worker(endless, 200)).rejects.toMatchObject({
    args: { display: expect.stringContaining('it took longer than 0.2 seconds') },
  });
});

// In a worker, process.exit ends only that thread, and its exit without a message becomes the
// failure. The user in the last row is turned down before any worker is started, so the empty
// function is not even run.
test.each([
  ['ReferenceError: missing is not defined', 'function() { missing() }', {}],
  ['it ended without a result', 'function() { process.exit() }', {}],
  [
    'things or lists, which this server has no code for: user',
    'function() {}',
    { a: of_type('user') },
  ],
])('a workflow ends with the words: %s', async (words, fn, fields) => {
  const { outcome, note } = await run(fn, fields, { a: value('CurrentUser') });
  expect(outcome).toMatchObject({
    outcome: 'error',
    error: { args: { display: expect.stringContaining(words) } },
  });
  expect(note).toBeUndefined();
});
