/*
 * Runs whole workflows against a local HTTP server and checks how the streamed reply feeds their
 * actions. One server and one plugin with two calls serve all the tests, and each test sets what
 * the server answers next. `open` builds the workflows and hands out the reply once the request
 * has arrived, so a test starts a run, awaits `opened`, tells events piece by piece and ends the
 * reply before it awaits the run. The last test sets its own answer instead, which needs no
 * steering while the run goes on.
 */
import { afterAll, expect, test, vi } from 'vitest';

// Hoisted above the imports, so that modules which look for `window` while they load find it.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import type { ServerResponse } from 'node:http';
import '@/mobile/prelude';
import { TEXT_STREAM_KTYPE } from '@/constants/streams';
import { Call, NoAuth, Service } from '@/external';
import { getPlainStreamDef } from '@/external/streams/stream_defs';
import { make_text_stream_ktype } from '@/external/streams/text_stream_ktype';
import type { StreamEvent } from '@/lang/contracts/stream';
import type { WorkflowStartRequest } from '@/lang/contracts/workflow_start';
import { LocationService } from '@/mobile/services/LocationService';
import { register_plugin } from '@/services/shared/plugin_registry';
import { value } from '../../../example/app/stored_forms.ts';
import {
  type Answer,
  open_stream,
  reply_with,
  start_proxy_server,
} from '../../../test/proxy_server.ts';
import { actions, open_workflows, set_state, workflow } from '../../../test/workflows.ts';
import { NodeXMLHttpRequest } from '../../../test/xml_http_request.ts';
import { register_stream_client } from './stream_clients';
import { WorkflowStreamClient } from './WorkflowStreamClient';

vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
const server = await start_proxy_server<WorkflowStartRequest>();
afterAll(() => server.close());
register_stream_client((event) => new WorkflowStreamClient(event));

/**
 * `is_stream` makes the client keep a handler whose text can be read while it grows; `Recommend`
 * lacks it, so its result comes in one go.
 */
class Summarize extends Call {
  static can_be_used_as_action = true;
  human = 'Summarize';
  ktype_id = TEXT_STREAM_KTYPE;
  is_stream = true;
  _must_proxy = true;
  stream_processor_def = getPlainStreamDef();
}
class Recommend extends Call {
  static can_be_used_as_action = true;
  human = 'Recommend';
  ktype_id = 'text';
  _must_proxy = true;
}
class Connector extends Service {
  authenticator = new NoAuth();
  calls = { summarize: Summarize, recommend: Recommend };
  values = { text_stream: make_text_stream_ktype() };
}
register_plugin('apiconnector2', { cls: Connector });
const service = new Connector();
service.name = 'apiconnector2';

const result_of = (action_id: string, ...operators: string[]) =>
  value('PreviousStep', { action_id }, ...operators.map((name) => ({ name })));

/**
 * `opened` stays pending until a workflow calls the server, so awaiting it before `run` would
 * hang. The `ids` stand in the order of the request's calls.
 */
function open(workflows: Parameters<typeof open_workflows>[0]) {
  const opened = Promise.withResolvers<{
    reply: ServerResponse;
    tell: ReturnType<typeof open_stream>;
    ids: string[];
  }>();
  server.answer_with(({ calls }, reply) =>
    opened.resolve({
      reply,
      tell: open_stream(reply),
      ids: calls.map(({ server_call_id }) => server_call_id),
    }),
  );
  const world = open_workflows(workflows, {
    states: { text: 'text', whole: 'text', answer: 'text' },
    definitions: {
      'Action:summarize': service.get_action('apiconnector2-summarize'),
      'Action:recommend': service.get_action('apiconnector2-recommend'),
    },
    lib: {
      location: new LocationService(`${server.url}/page`),
      appname: () => 'test-app',
      app_version: () => 'test',
    },
  });
  return { ...world, opened: opened.promise };
}

const piece = (data: string): StreamEvent => ({ event: 'proxy', data });
/**
 * With a step's id, `res` ends that step; with an empty id, it brings final outcomes by
 * `server_call_id`.
 */
const metadata = (type: 'stepRes' | 'res', data: object): StreamEvent => ({
  event: 'metadata',
  data: { type, data },
});
const gives = (id: string, return_value: unknown) => ({
  step_results: { [id]: { return_value } },
  state_changes: {},
});

test('steps go on with what the server has told, while it still works at the rest', async () => {
  const { run, read, opened } = open({
    write: workflow(
      'CustomEvent',
      {},
      actions(
        ['summarize', {}, 'sum'],
        ['recommend', {}, 'rec'],
        set_state('answer', result_of('rec')),
        set_state('text', result_of('sum', 'text_so_far')),
        set_state('whole', result_of('sum', 'full_text')),
      ),
    ),
  });
  // Not awaited yet: the run can't end before the events below are told.
  const ended = run('write');
  const { reply, tell, ids } = await opened;
  tell(piece('Emma '), 'sum');
  tell(metadata('stepRes', gives('rec', 'Thanks')), 'rec');
  await expect.poll(() => read('answer')).toBe('Thanks');
  // The text so far can be read from the first piece on, while `full_text` holds its action back
  // until the step has ended.
  expect([read('text'), read('whole')]).toEqual(['Emma ', undefined]);
  tell(piece('rides.'), 'sum');
  tell(metadata('res', {}), 'sum');
  await expect.poll(() => read('whole')).toBe('Emma rides.');
  // Only `rec` is named here, since `sum` has already got its end from its own `res`.
  const outcome = { outcome: 'success', ...gives('rec', 'Thanks') };
  tell(metadata('res', { [ids[0] as string]: outcome }), '');
  reply.end();
  await ended;
});

test('custom workflows, others of the batch and steps without word of their own take part, too', async () => {
  const { run, read, opened } = open({
    first: workflow(
      'CustomEvent',
      {},
      actions(['TriggerCustomEvent', { custom_event: 'inner' }, 'go'], ['summarize', {}, 'sum']),
    ),
    inner: workflow(
      'CustomEvent',
      {},
      actions(['recommend', {}, 'rec'], set_state('answer', result_of('rec'))),
    ),
    second: workflow(
      'CustomEvent',
      {},
      actions(['summarize', {}, 'other'], set_state('text', result_of('other', 'full_text'))),
    ),
  });
  const ended = run('first', 'second');
  const { reply, tell, ids } = await opened;
  // The id is the trigger's, a dot, then the action's: `go.` is the server call context of
  // `inner`, and `rec` is added to it.
  tell(metadata('stepRes', gives('rec', 'Thanks')), 'go.rec');
  await expect.poll(() => read('answer')).toBe('Thanks');
  const [first, second] = ids as [string, string];
  // The results of a custom workflow travel as the return value of its trigger, so `rec` is nested
  // under `go`.
  const of_inner = { rec: { return_value: 'Thanks' } };
  tell(metadata('res', { [first]: { outcome: 'success', ...gives('go', of_inner) } }), '');
  // No event has named `other` before, so its result has to be taken from the final outcome of its
  // workflow.
  tell(metadata('res', { [second]: { outcome: 'success', ...gives('other', 'Whole') } }), '');
  reply.end();
  await ended;
  await expect.poll(() => read('text')).toBe('Whole');
});

test('a server may answer as a whole, and refuse', async () => {
  const steps = actions(['summarize', {}, 'sum'], set_state('text', result_of('sum', 'full_text')));
  const { run, read } = open({ write: workflow('CustomEvent', {}, steps) });
  // The call ids are known only from the request, so the outcome is filled in for each of its
  // calls on arrival.
  const answer =
    (outcome: object): Answer<WorkflowStartRequest> =>
    (request, reply) =>
      reply_with(Object.fromEntries(request.calls.map((call) => [call.server_call_id, outcome])))(
        request,
        reply,
      );
  // Takes the place of the answer that `open` has set, so `opened` is left unused here.
  server.answer_with(answer({ outcome: 'success', ...gives('sum', 'At once') }));
  await run('write');
  expect(read('text')).toBe('At once');
  const error = { error_class: 'OwnerError', message: 'Service closed', args: {} };
  server.answer_with(answer({ outcome: 'error', error }));
  await expect(run('write')).rejects.toThrow('Service closed');
});
