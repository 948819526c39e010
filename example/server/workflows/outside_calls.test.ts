/*
 * Lets views and workflows of a phone talk to a started server, which asks a catalogue service
 * made for tests. The server notes in `sent` each call that the phone leaves to it. A test can
 * therefore let the phone ask first, then take the last note and send it again, as it was or
 * forged. The tests share that list and the server, so each takes its request from the end of the
 * list once the phone has shown something.
 */
import { afterAll, expect, test, vi } from 'vitest';

// Vitest runs this before the imports, so that the client's modules find a `window` when they
// load.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import '@/mobile/prelude';
import '../../../test/catalogue_service.ts';
import { register_stream_client } from '@/client/workflow/stream_clients';
import { WorkflowStreamClient } from '@/client/workflow/WorkflowStreamClient';
import type { ProxyCallRequest } from '@/lang/contracts/api_call';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { LocationService } from '@/mobile/services/LocationService';
import { get_plugin } from '@/services/shared/plugin_getter';
import { Watcher } from '@/u/shared/async/autorun';
import { encipher } from '../../../test/encipher.ts';
import { new_thing, open_workflows, result, set_state, tapped } from '../../../test/workflows.ts';
import { open_view } from '../../../test/world.ts';
import { NodeXMLHttpRequest } from '../../../test/xml_http_request.ts';
import { value } from '../../app/stored_forms.ts';
import { startServer } from '../server.ts';

vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
register_stream_client((event) => new WorkflowStreamClient(event));

const sent: ProxyCallRequest[] = [];
const server = await startServer({
  services: [`${import.meta.dirname}/../../../test/catalogue_service.ts`],
  watch: async (request) => {
    if (request.url.endsWith('/doapicallfromserver')) sent.push(await request.json());
  },
});
afterAll(() => server.close());

const settings = {
  client_safe: { kestro_version: 30, catalogue_address: server.catalogue_url },
  secure: { catalogue_secret: 'a key of the app' },
};

const lib = () => ({
  location: new LocationService(server.url),
  appname: () => 'test-app',
  app_version: () => 'test',
  current_timezone: () => 'UTC',
  current_user: () => or_throw().db_instance().get('no_user'),
  kestro_version: () => 30,
});

/** What a text shows, one after the other. */
function show(provider: string, properties: object, ...operators: object[]) {
  const text = value('GetDataFromAPI', { provider, ...properties }, ...(operators as never[]));
  // A backend workflow with the same expression gives the forged requests below a real place to
  // point to that is not on a page.
  const nightly = { id: 'nightly', type: 'APIEvent', actions: { text } };
  const page = open_view(
    { text: { type: 'Text', properties: { text } } },
    {
      // There the server asks the same for itself.
      app: { settings, api: { nightly } },
      serve: server.serve,
      lib: lib(),
    },
  );
  const shown: AuthorValue[] = [];
  // Each value that the expression takes is kept, not just the last, so the list tells how a text
  // grew.
  Watcher(() => evaluate_property(page.children[0], 'text')).on_value((one) => shown.push(one));
  return shown;
}

const post = (request: object, headers = {}) =>
  fetch(`${server.url}/apiservice/doapicallfromserver`, {
    method: 'POST',
    headers,
    body: JSON.stringify(request),
  });

test('an expression shows what a service answers, which only the server knows how to ask', async () => {
  const title = show('catalogue.find', { number: '978-08' }, { name: 'title' });
  await expect.poll(() => title).toEqual(['Emma']);
  const [request] = sent.slice(-1) as [ProxyCallRequest];

  // A phone may send what it likes: the app asks for this book, there, and for nothing else.
  const other = { properties: { provider: 'catalogue.find', number: '978-01' } };
  // The added properties ask for 978-01, yet the answer is still the book 978-08, which the
  // expression in the app names.
  expect((await (await post({ ...request, ...other })).json()).ret.title).toBe('Emma');
  const { call_location } = request;
  // Each entry replaces fields of the genuine request as a whole: `call_location: {}` leaves
  // nothing of the old location.
  const refused: Record<string, object> = {
    'another call': { call_name: 'search' },
    'an expression of its own': {
      call_location: { ...call_location, _raw: { ...call_location._raw, '%p': other.properties } },
    },
    'no expression': { call_location: {} },
    'none, for a call that takes something': { call_name: 'record', call_location: {} },
    'no check': { serialized_context: { skip_property_security: true }, call_location: {} },
    'a backend workflow': { call_location: { ...call_location, current_eval_node: 'api.nightly' } },
    'one by another name': {
      call_location: { ...call_location, current_eval_node: '.api.nightly' },
    },
    'another place': { call_location: { ...call_location, current_eval_node: 'settings' } },
  };
  for (const [claim, forged] of Object.entries(refused)) {
    const reply = await post({ ...request, ...forged });
    // The claim is compared along with the error, so a failure names the forgery that got through.
    expect([claim, (await reply.json()).error_class]).toEqual([claim, 'ExpectedError']);
  }
});

test('what a call is asked of the server finds out, too', async () => {
  const verne = { number: '978-03' };
  // `same_author` is a call of its own that starts from the book found before, while `count` only
  // counts its result.
  const [same_author, count] = [{ name: 'same_author' }, { name: 'count' }];
  const books = show('catalogue.find', verne, same_author, count);
  await expect.poll(() => books.at(-1)).toBe(3);
  const request = sent.at(-1) as ProxyCallRequest;
  // The phone sends the first answer along as `prev`.
  expect(request).toMatchObject({ call_name: 'same_author', prev: expect.any(String) });
  // Without `prev` the server has to find the first book itself, and still arrives at the same
  // three.
  const { ret } = await (await post({ ...request, prev: null })).json();
  expect(ret).toHaveLength(3);
});

// `answer` tells the catalogue in which way to fail; beside it stands what the phone must be told
// of that.
test('a service that fails is told without the keys with which it was asked', async () => {
  for (const [answer, told] of [
    ['401', { statusCode: 401, body: expect.stringContaining('The key \\"a ') }],
    ['404', { statusCode: 404, body: '{"reason":"The catalogue has no such book"}' }],
    ['500', { statusCode: 500 }],
    ['no_json', { display: expect.stringContaining('Closed on Sundays') }],
    ['nothing', { statusCode: 0 }],
  ]) {
    const title = show('catalogue.find', { number: '978-08', answer }, { name: 'title' });
    // Once the failed call has left its one value, the last entry of `sent` belongs to this round.
    await expect.poll(() => title).toHaveLength(1);
    const reply = await (await post(sent.at(-1) as object)).json();
    expect(reply).toMatchObject({ args: told });
    // Neither the whole key from the settings nor a stack trace may stand anywhere in the reply,
    // even where the service quotes the key.
    expect(JSON.stringify(reply)).not.toMatch(/a key of the app|stack/);
  }
});

/**
 * The curly quotes and the dash take several bytes each, and there is a line break: a cut in such
 * places could spoil the text.
 */
const summary = '“Emma” is by Jane Austen,\nhas 474 pages — and wants to be read to the end.';

test('a text grows while the service writes it, whatever lies across two pieces', async () => {
  const text = show('catalogue.summarize', { number: '978-08' }, { name: 'text_so_far' });
  await expect.poll(() => text.at(-1)).toBe(summary);
  // More than one value shows that the text grew. A character torn between two pieces would make
  // one of them no part of the summary.
  expect(text.length).toBeGreaterThan(1);
  for (const one of text) expect(summary).toContain(one);
  // Who doesn't ask for a stream gets all of it at the end.
  const reply = await post(sent.at(-1) as object);
  expect(await reply.json()).toMatchObject({ ret: summary });
});

test('what is written in records becomes fields; half a reply becomes none', async () => {
  for (const call of ['count_lines', 'count_events']) {
    const words = show(`catalogue.${call}`, { number: '978-08' }, { name: 'words' });
    // Words are what stands between white space, so the dash counts as one and there are 17.
    await expect.poll(() => words).toEqual([summary.match(/\S+/g)?.length]);
  }
  const half = { number: '978-08', answer: 'half' };
  const text = show('catalogue.summarize', half, { name: 'text_so_far' });
  // The text begins empty and grows by one piece. When the reply breaks off, that piece is taken
  // back instead of passing for the whole.
  await expect.poll(() => text).toEqual(['', 'Half of the', undefined]);
});

test('steps on the phone go on while a service still writes, and the server saves the whole', async () => {
  const action = 'catalogue-summarize';
  // The step after the call reads `text_so_far` and doesn't wait for the end, while the note and
  // the last state need `full_text`.
  const phone = open_workflows(
    {
      write: tapped(
        [action, { number: '978-08' }, 'sum'],
        set_state('begun', result('sum', 'text_so_far')),
        new_thing('note', { text_text: result('sum', 'full_text') }),
        set_state('whole', result('sum', 'full_text')),
      ),
    },
    {
      states: { begun: 'text', whole: 'text' },
      app: {
        settings,
        user_types: { note: { fields: { text_text: { display: 'text', value: 'text' } } } },
      },
      serve: server.serve,
      definitions: { [`Action:${action}`]: get_plugin('catalogue').get_action(action) },
      lib: lib(),
    },
  );
  await phone.run('write');
  await expect.poll(() => phone.read('whole')).toBe(summary);
  const begun = phone.read('begun');
  // What was read at the start must be a beginning of the summary and shorter than it, or the step
  // would have waited for the whole.
  expect(summary.startsWith(begun) && begun.length < summary.length).toBe(true);
  // The server is asked rather than the phone. Up to two notes are requested, so one that was
  // saved twice would show.
  const notes = await fetch(`${server.url}/elasticsearch/search`, {
    method: 'POST',
    body: JSON.stringify(encipher({ app_version: 'live', type: 'custom.note', n: 2 })),
  });
  const { hits } = (await notes.json()).hits;
  expect(hits).toMatchObject([{ _source: { text_text: summary } }]);
});
