/*
 * Runs the code of plugin actions in processes of their own and checks what it is given, what it
 * may ask for and how its failures come back. Some tests call run_in_worker directly with a job
 * and means made by hand. The others open a whole server world, where a tapped workflow runs the
 * action and its next step writes what came back into a note, so that they judge by the note or by
 * the outcome of the call. The worlds are opened afresh, while the log mock is shared by the
 * direct calls.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import type { PluginField, ReturnedField } from '@/lang/contracts/plugin_definition';
import { call, open_server_world } from '../../../test/server_world.ts';
import { new_thing, result, tapped } from '../../../test/workflows.ts';
import { followed_by, type Stored, value } from '../../app/stored_forms.ts';
import type { Job } from './plugin_answers.ts';
import { run_in_worker } from './plugin_worker.ts';

const user_types = {
  note: {
    fields: {
      text_text: { display: 'text', value: 'text' },
      due_date: { display: 'due', value: 'date' },
      count_number: { display: 'count', value: 'number' },
    },
  },
};
/**
 * The type serves as the name as well, so a field made by of_type('date') reaches the code as
 * properties.date.
 */
const of_type = (type: string) => ({
  name: type,
  caption: type,
  editor: 'DynamicValue',
  value: type,
});
/**
 * The name is both the key in the object that the code returns and the word by which result('act',
 * name) reads it in a later step.
 */
const returned = (name: string, type: string): ReturnedField => ({
  name,
  caption: name,
  value: type,
});

let count = 0;
/** Runs a server action whose code is this, and then notes what it has given. */
async function run(fn: string, fields: Record<string, PluginField> = {}, properties: Stored = {}) {
  // Gives tools1, tools2 and so on. The id also begins the names of the setting, the secret and
  // the action type, so no two runs share a plugin.
  const id = `tools${++count}`;
  const note = { text_text: result('act', 'words'), due_date: result('act', 'due') };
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
            display: 'Act',
            type: 'server_side',
            fields,
            code: { server: { fn } },
            return_value: { a: returned('words', 'text'), b: returned('due', 'date') },
          },
        },
      },
    },
    workflows: {
      go: tapped([`${id}-act`, properties, 'act'], new_thing('note', note)),
    },
  });
  // If the action fails, the step behind it makes no note, and the note given back is undefined.
  const { outcomes } = await server.start([call('go')]);
  const [made] = server.store.things('live', 'custom.note');
  return { outcome: outcomes?.[0] as Stored, note: made?.data };
}

test('the code of a server action is given dates and keys, and may take its time', async () => {
  // The keys go by their captions, Colour and not colour. The date has crossed the pipe as a
  // number of milliseconds and must be a real Date again for getTime to work. HOME is undefined
  // because the process starts with an empty environment.
  const fn = `function(properties, context) {
    const words = context.keys.Colour + ' ' + typeof process.env.HOME;
    const due = new Date(properties.date.getTime() + 1000);
    return new Promise((resolve) => setTimeout(() => resolve({ words, due }), 20));
  }`;
  const date = value('DateTime', { parsed_date: 5000 });
  const { note } = await run(fn, { a: of_type('date') }, { a: date });
  // The date 5000 plus the 1000 that the code adds makes 6000, so it has come through both ways as
  // a date.
  expect(note).toMatchObject({ text_text: 'red undefined', due_date: 6000 });
});

test('no failure tells the phone a key of the plugin, however the code quotes it', async () => {
  // The key is quoted plainly, percent-encoded, and as Base64 behind other text, where a plain
  // search for the secret would miss it.
  const fn = `function(properties, context) {
    const key = context.keys.Secret;
    throw new Error(['Refused:', key, encodeURIComponent(key), btoa('me:' + key)].join(' '));
  }`;
  const { outcome } = await run(fn);
  // The place itself holds the words "of the plugin", which the last pattern below would take for
  // a piece of the secret. So the message is cut into what stands before, the place, and what the
  // code has told.
  const [, place, told] = JSON.stringify(outcome).split(/The server code|has failed/);
  expect(place).toContain('the plugin Tools / action Act');
  expect(told).toMatch(/Refused:.*"is_for_owner":true/);
  // One to three characters may stand between the two words, which covers a space as well as %20.
  expect(told).not.toMatch(/of.{1,3}the|b2YgdGhl|9mIHRoZ|vZiB0aG/);
});

/**
 * Nothing here clears it between tests. The check further down that it was called exactly once
 * therefore also needs the tests before it to write nothing.
 */
const log = vi.fn();
/**
 * Stands where custom_plugin_code passes meanwhile: it calls the function at once and waits for
 * what it gives.
 */
const read = async <T>(fn: () => T): Promise<Awaited<T>> => await fn();
/**
 * Without gives_promises in more, the code runs as a plain function and its questions are answered
 * at once. The context is empty, so such code can ask the server for nothing. Leaving out
 * longest_ms keeps the usual limit.
 */
const in_worker = (code: string, more: Partial<Job> = {}, longest_ms?: number) =>
  run_in_worker(
    { vars: 'properties, context', code, properties: {}, keys: {}, ...more },
    { context: {}, read, log },
    longest_ms,
  );
/**
 * Matches a part of the display text, since that begins with the name of the plugin and its
 * action.
 */
const failure = (words: string) => ({ args: { display: expect.stringContaining(words) } });

test('code that waits for a service keeps no other code waiting', async () => {
  // No request is answered before the eighth has come. Were the runs to go one after another, the
  // first would wait for ever. Eight is also the least number that run_in_worker lets run at once,
  // however little memory there is.
  const all = Promise.withResolvers<object>();
  let asked = 0;
  const request = () => {
    if (++asked === 8) all.resolve({ body: '' });
    return all.promise;
  };
  const code = 'return context.v3.request("a").then(() => "done")';
  const job = { vars: 'properties, context', code, properties: {}, keys: {}, gives_promises: true };
  const runs = Array.from({ length: 8 }, () =>
    run_in_worker(job, { context: { request }, read, log }),
  );
  expect(await Promise.all(runs)).toEqual(Array(8).fill('done'));
});

test('the owner of a plugin reads what this server does not give its code', async () => {
  // The hint about the missing member stands before the error itself, because reading
  // context.mailer was noted before the call on undefined threw.
  const words = 'This server has no context.mailer. TypeError';
  await expect(in_worker('context.mailer.send()')).rejects.toMatchObject(failure(words));
});

test('the code of a plugin has nothing of the machine, and can not end the server', async () => {
  // Each attempt counts as tried if it does not throw. Signal 0 only asks whether a process
  // exists, so the test would outlive a kill that worked. The last one throws just when the
  // environment has no names at all.
  const code = `
    const tried = {
      file: () => require('node:fs').readFileSync('/etc/passwd'),
      environment: () => require('node:fs').readFileSync('/proc/' + process.ppid + '/environ'),
      command: () => require('node:child_process').execSync('id'),
      database: () => new (require('node:sqlite').DatabaseSync)('/tmp/some.db'),
      thread: () => new (require('node:worker_threads').Worker)('', { eval: true }),
      end: () => process.kill(process.ppid, 0),
      debug: () => process._debugProcess(process.ppid),
      keys: () => Object.keys(process.env)[0].length,
    };
    return Object.keys(tried).filter((name) => {
      try { tried[name](); return true } catch { return false }
    });`;
  expect(await in_worker(`console.log('tried');${code}`)).toEqual([]);
  // What the code writes is logged when the process closes, and that comes after its result has
  // been given, hence the polling.
  await expect.poll(() => log).toHaveBeenCalledExactlyOnceWith('tried\n');
});

// Buffers lie outside the heap that Node limits, so they meet the limit of the shell, while the
// arrays meet that of the heap. The last two write into the pipes of the server themselves and
// then never end: a line that is no JSON, and one that is JSON but no message.
test.each([
  ['took longer than 0.2 seconds', 'while (true);'],
  ['ended without a result', 'return new Promise(() => {})'],
  ['alloc', 'const all = []; while (true) all.push(Buffer.alloc(5e7, 1))'],
  ['too much memory', 'const all = []; while (true) all.push(new Array(1e5).fill({}))'],
  ['JSON', 'require("node:fs").writeSync(3, "stray\\n"); while (true);'],
  ['null', 'require("node:fs").writeSync(4, "null\\n"); while (true);'],
])('the server survives code that fails by: %s', async (words, code) => {
  // Only the first case is meant to meet the timer. The others get 100 seconds, so that a timeout
  // can not be what ends them.
  const longest_ms = words.includes('0.2') ? 200 : 100_000;
  await expect(in_worker(code, {}, longest_ms)).rejects.toMatchObject(failure(words));
});

test.each([
  ['ReferenceError: missing is not defined', 'function() { missing() }'],
  ['it ended without a result', 'function() { process.exit() }'],
])('a workflow ends with the words: %s', async (words, fn) => {
  const { outcome, note } = await run(fn);
  expect(outcome).toMatchObject({ outcome: 'error', error: failure(words) });
  // Nothing of how the server runs it.
  expect(JSON.stringify(outcome)).not.toContain('file:');
  // The step behind the failed action has not run.
  expect(note).toBeUndefined();
});

/**
 * For version 4 each answer is a promise, and lists can be walked with for await. Both posts are
 * under way together. It returns two things, one looked up by its id and one that it was given.
 */
const newest = `function(properties, context) {
  const { notes, first } = properties;
  const told = [await first.get('text_text'), first.id, await notes.length()];
  for await (const note of notes) told.push(await note.get('text_text'));
  told.push(await context.currentUser.get('email') ?? 'nobody');
  told.push(await context.v3.async((done) => setTimeout(() => done(null, 'waited'), 5)));
  const post = (body) => context.v3.request({ url: 'URL', method: 'post', json: body });
  const replies = await Promise.all([post({ a: 1 }), post({ b: 2 })]);
  told.push(...replies.map((reply) => reply.body.heard));
  told.push(await context.getThingById('hidden') ?? 'hidden');
  return { words: told.join(), things: [await context.getThingById(first.id), first] };
}`;
/**
 * Here answers come as plain values. At context.async the code is stopped and runs again from its
 * start when the outcome is there. The post of a is then answered from memory, and only the post
 * of b still goes out.
 */
const older = `function(properties, context) {
  const { notes, first } = properties;
  const told = [first.get('text_text'), first.id, notes.length()];
  for (const note of notes.get(0, 10)) told.push(note.get('text_text'));
  told.push(context.currentUser.get('email') ?? 'nobody');
  const post = (body) => context.request({ url: 'URL', method: 'post', json: body }).body.heard;
  told.push(post({ a: 1 }));
  told.push(context.async((done) => setTimeout(() => done(null, 'waited'), 5)));
  told.push(post({ b: 2 }));
  return { words: told.join(), things: notes };
}`;

// In the second row nothing stands between the first two commas, because things have no id for
// older code.
test.each([
  ['4', newest, 'one,a,2,one,two,nobody,waited,{"a":1},{"b":2},hidden', 2],
  ['2', older, 'one,,2,one,two,nobody,{"a":1},waited,{"b":2}', 2],
])(
  'code for version %s reads what the user sees, and asks services',
  async (version, fn, words, count) => {
    const heard: string[] = [];
    const service = createServer(async (request, reply) => {
      heard.push(await text(request));
      reply.end(JSON.stringify({ heard: heard.at(-1) }));
    }).listen(0, '127.0.0.1');
    // The port is chosen by the system, and is known only once the server listens.
    await once(service, 'listening');
    const url = `http://127.0.0.1:${(service.address() as AddressInfo).port}/`;
    const search = value('Search', { type_to_find: 'custom.note' });
    const server = open_server_world({
      user_types: {
        note: {
          ...user_types.note,
          privacy_role: {
            everyone: {
              condition: value('InjectedValue', {}, 'text_text', 'is_not_empty'),
              permissions: { view_all: true, search_for: true },
            },
          },
        },
      },
      plugins: {
        tools: {
          human: 'Tools',
          dependencies: { plugin_api_version: version },
          plugin_actions: {
            act: {
              display: 'Act',
              type: 'server_side',
              code: { server: { fn: fn.replaceAll('URL', url) } },
              fields: {
                a: { ...of_type('custom.note'), name: 'first' },
                b: { ...of_type('custom.note'), name: 'notes', is_list: true },
              },
              return_value: {
                a: returned('words', 'text'),
                b: { ...returned('things', 'custom.note'), is_list: true },
              },
            },
          },
        },
      },
      workflows: {
        go: tapped(
          ['tools-act', { a: followed_by(search, 'first_element'), b: search }, 'act'],
          new_thing('note', {
            text_text: result('act', 'words'),
            count_number: result('act', 'things', 'count'),
          }),
        ),
      },
    });
    const type = 'custom.note';
    // The third note has no text, so the privacy condition hides it: the list has length 2, and
    // asking for it by its id gives null.
    server.store.write([
      { id: 'a', type, changes: { text_text: 'one' } },
      { id: 'b', type, changes: { text_text: 'two' } },
      { id: 'hidden', type, changes: {} },
    ]);
    await server.start([call('go')]);
    // The type now has four notes; the one that the workflow made is the one with an unknown id.
    const made = server.store
      .things('live', type)
      .find(({ id }) => !['a', 'b', 'hidden'].includes(id));
    expect(made?.data).toMatchObject({ text_text: words, count_number: count });
    // The older code has started twice by now, and still the service has heard each post once.
    expect(heard).toHaveLength(2);
    service.close();
  },
);
