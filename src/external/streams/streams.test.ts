/*
 * Runs pieces of a streamed reply through CallStreamHandler and checks the fields it ends with,
 * for JSON lines, server-sent events, headers and errors. The shared helper feeds raw text as
 * 'proxy' events, then ready-made events, and reads the result after onEnd. The same operations
 * and the same expected record serve the line and event tests, so a change to either touches both.
 * Later tests cover reading a field before the end and cutting a whole reply at once.
 */
import { beforeEach, expect, test, vi } from 'vitest';

// vi.hoisted runs ahead of the imports, so `window` is there by the time the imported modules
// load.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import { TEXT_STREAM_KTYPE } from '@/constants/streams';
import type { StreamHandlerDef, StreamProcessorDef } from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import { NotReadyError } from '@/u/shared/errors';
import { open_world } from '../../../test/world.ts';
import { APIStreamKtypePlugin } from './APIStreamKtypePlugin';
import { CallStreamHandler } from './CallStreamHandler';
import { parseFullRaw } from './chunk_parsers';
import { getPlainStreamDef } from './stream_defs';

// `void` drops what open_world gives, because Vitest would run a returned function as a clean-up
// after the test.
beforeEach(() => void open_world({}));

const fields = {
  ...getPlainStreamDef({ wrap_error: true, get_headers: true }, { 'x-cost': 1 }).fields,
  aside: { caption: 'Aside', ret_ktype: TEXT_STREAM_KTYPE },
  model: { caption: 'Model', ret_ktype: 'text' },
  tokens: { caption: 'Tokens', ret_ktype: 'number' },
  finished: { caption: 'Finished', ret_ktype: 'sys.bool' },
};
const def = (format: StreamProcessorDef['format'], handlers: StreamHandlerDef[]) => ({
  format,
  fields,
  handlers,
});

/** What a call that streams gives once all is told. */
function follow(stream_processor_def: StreamProcessorDef, chunks: string[], ...events: object[]) {
  const handler = new CallStreamHandler({ ktype_id: 'api.a.stream', stream_processor_def });
  const states = [handler.status()];
  for (const data of chunks) {
    handler.onEvent({ event: 'proxy', data });
    states.push(handler.status());
  }
  // Ready-made events skip the text parser. They get an empty `data` unless they bring their own.
  for (const event of events) handler.onEvent({ data: '', ...event });
  handler.onEnd();
  return { states, result: handler.getRes(), given: handler.getRes().data?.fields };
}

/**
 * Order matters for `tokens`: the text 'm1' is assigned to this number field first and must leave
 * nothing behind, so that 2 and 3 still add up to 5. `nowhere` is not among the fields and must
 * not turn up in the result.
 */
const ops: StreamHandlerDef['ops'] = [
  { type: 'push', field: 'default_stream', path: ['choices', 0, 'text'] },
  { type: 'assign', field: 'model', path: ['model'] },
  { type: 'assign', field: 'tokens', path: ['model'] },
  { type: 'accumulate', field: 'tokens', path: ['tokens'] },
  { type: 'assign', field: 'finished', path: ['end'] },
  { type: 'push', field: 'nowhere', path: ['model'] },
];
const expected = {
  default_stream: 'Emma rides.',
  aside: '',
  model: 'm1',
  tokens: 5,
  finished: true,
  _returned_an_error: false,
};

test('lines of JSON fill fields, wherever the reply is cut', () => {
  const lines = [
    { choices: [{ text: 'Emma ' }], model: 'm1', tokens: 2 },
    { choices: [{ text: 'rides.' }], tokens: 3, end: true },
  ].map((line) => JSON.stringify(line));
  // Between the two good lines stand a CRLF ending, a blank line and a line that is no JSON. None
  // of them may stop the reading or add to the fields.
  const reply = `${lines[0]}\r\n\n{no JSON}\n${lines[1]}\n`;
  // Both handlers fit every line and carry the same operations. If both ran, each piece of text
  // would come twice.
  const by_line = def('application/x-ndjson', [{ cond: null, ops }, { ops }]);
  // Cuts at 0 and at the full length give an empty piece, 10 falls inside the first line, and the
  // length plus one falls between \r and \n.
  for (const cut of [0, 10, (lines[0] as string).length + 1, reply.length]) {
    const { given } = follow(by_line, [reply.slice(0, cut), reply.slice(cut)]);
    expect(given).toEqual(expected);
  }
  // The state before any piece comes first. Half a line leaves it at 'waiting', and only the
  // finished line makes it 'active'.
  expect(follow(by_line, ['{"mod', 'el":1}\n']).states).toEqual(['waiting', 'waiting', 'active']);
  // Many services end without a line break.
  expect(follow(by_line, [reply.slice(0, -1)]).given).toEqual(expected);
});

test('events fill fields, each as its handler says', () => {
  // An event keeps its JSON under `parsed`, so each path gets that step in front: ['model']
  // becomes ['parsed', 'model'].
  const within = ops.map((op) => ({ ...op, path: ['parsed', ...(op.path ?? [])] }));
  const handlers: StreamHandlerDef[] = [
    { cond: { '==': [{ var: 'event' }, 'delta'] }, ops: within },
    {
      cond: { '==': [{ var: 'event' }, 'aside'] },
      ops: [{ type: 'push', field: 'aside', path: ['data'] }],
    },
    { cond: { no_such_rule: [] }, ops: [{ type: 'push', field: 'aside', path: ['data'] }] },
  ];
  // The first piece ends within the event's name, 'as' + 'ide', so the rest must be joined before
  // a handler is chosen. The handler with an unknown rule must not match, or `aside` would hold
  // more than 'By the way'.
  const { given } = follow(def('text/event-stream', handlers), [
    'event: delta\ndata: {"choices":[{"text":"Emma "}],"model":"m1","tokens":5}\n\nevent: as',
    'ide\ndata: By the way\n\nevent: delta\ndata: {"choices":[{"text":"rides."}],"end":true}\n\n',
  ]);
  expect(given).toEqual({ ...expected, aside: 'By the way' });
});

test('headers and a refusal are data, too', () => {
  const error = { status_code: 404, status_message: 'Not Found', body: 'No such book' };
  const { given } = follow(
    def('text/event-stream', []),
    [],
    { event: 'metadata', parsed: { type: 'headers', data: { 'x-cost': '3', other: '4' } } },
    { event: 'error', parsed: { type: 'wrapped', data: { error, returned_an_error: true } } },
  );
  // The header `other` was not asked for and is left out. Unfilled text streams read as '', while
  // toEqual passes over fields that are undefined.
  expect(given).toEqual({
    default_stream: '',
    aside: '',
    '_header_x-cost': '3',
    _returned_an_error: true,
    _error_status_code: 404,
    _error_status_message: 'Not Found',
    _error_body: 'No such book',
  });
});

test('a field can be read when all is told, a text at any time', () => {
  const stream_processor_def = def('application/x-ndjson', [{ cond: null, ops }]);
  const type = new APIStreamKtypePlugin(stream_processor_def, { name: 'Chat' });
  const read = (name: string, value: AuthorValue) =>
    (type.get_message(name) as AuthorValue).fn(value);
  const handler = new CallStreamHandler({ ktype_id: 'api.a.stream', stream_processor_def });
  handler.onEvent({ event: 'proxy', data: '{"choices":[{"text":"Emma"}],"model":"m1"}\n' });
  expect(read('default_stream', handler.getRes()).getText()).toBe('Emma');
  expect(() => read('model', handler.getRes())).toThrow(NotReadyError);
  // Taken before the end and read after it: a result handed out early must come to know the final
  // values too.
  const live = handler.getRes();
  handler.onEnd();
  for (const value of [live, handler.getRes()]) {
    expect([read('model', value), read('is_done', value)]).toEqual(['m1', true]);
  }
});

test('a whole reply is cut into pieces at once', () => {
  // The last event has no blank line after it and still counts.
  expect(parseFullRaw('data: 1\n\ndata: 2', 'text/event-stream')).toMatchObject([
    { data: '1' },
    { data: '2' },
  ]);
  expect(parseFullRaw('{}\n[1]', 'application/x-ndjson')).toEqual([{}, [1]]);
  // Plain text stays in one piece, even across a blank line.
  expect(parseFullRaw('a\n\nb', 'text/plain')).toEqual(['a\n\nb']);
});
