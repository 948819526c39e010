/*
 * Checks what the logger posts, prints and keeps, with `request` and the console replaced by
 * recorders. Counts and registered loggers live in modules, so each test calls `start` to import
 * fresh ones, and the modules are reset afterwards. `posted` gives the records meant for the
 * server and `printed` the console's lines in order. Many tests look for secrets in both.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lib_of } from '../../test/lib';

const request = vi.fn();
const reportError = vi.fn();
const printed: Array<[method: string, text: unknown, data: unknown]> = [];

/** Each test logs in a run of its own, with an app loaded. */
async function start() {
  // Imported here and not at the top, so that after a reset the test gets modules whose counts
  // begin at zero. Errors and page errors are imported inside the tests for the same reason: they
  // must belong to the same run as the logger.
  const logger = await import('@/logger');
  logger.register_logger(await import('./client_logger'));
  const { set_global_lib } = await import('@/lib');
  set_global_lib(
    lib_of({
      app_version: () => 'live',
      bad_values_in_logs: ['key-of-a-service', ''],
      location: { request, my_location: () => 'https://app.example' },
      workflow: { debugger: { reportError } },
    }),
  );
  return logger;
}

/**
 * The record is the third argument of `request`, after the address and the method.
 */
const posted = () => request.mock.calls.map(([, , record]) => record);

beforeEach(() => {
  for (const method of ['debug', 'info', 'warn', 'error', 'log'] as const) {
    vi.spyOn(console, method).mockImplementation((text, data) => {
      printed.push([method, text, data]);
    });
  }
});
afterEach(() => {
  vi.restoreAllMocks();
  // Empties the calls recorded by `request` and `reportError`, which are shared by all tests.
  vi.clearAllMocks();
  vi.resetModules();
  // Emptied in place, since the array is a constant that the console spies push to.
  printed.length = 0;
});

test('one message is let through 5 times and a run 20 entries, with one note', async () => {
  const logger = await start();
  for (let time = 0; time < 7; time++) logger.warn('again');
  expect(posted()).toHaveLength(5);
  // These count towards the limit of 20 though none is posted. The two repeats held back before do
  // not count: 5 + 14 makes 19, so the next warning is the 20th and the last to get through.
  for (let entry = 0; entry < 14; entry++) logger.debug(`unseen ${entry}`);
  logger.warn('the 20th');
  logger.error('the 21st');
  expect(posted()).toHaveLength(6);
  expect(printed).toEqual([['warn', expect.stringMatching(/^Note: we are hiding/), undefined]]);
});

test('an error is printed with its stack, kept and posted under one code', async () => {
  const logger = await start();
  const { all_page_errors } = await import('@/u/shared/all_page_errors');
  const { OwnerError, UnexpectedError } = await import('@/u/shared/errors');
  const failure = new UnexpectedError('Broken', { a: 1 });
  // A fixed stack makes the printed text predictable: its first line gives way to the message, and
  // the other lines follow.
  failure.stack = 'Error: Broken\n  at one\n  at two';
  logger.log(failure);
  logger.info('fine');
  logger.error(new OwnerError('Again'));

  expect(printed[0]).toEqual([
    'error',
    'Broken\n  at one\n  at two\n',
    { a: 1, code: failure.args.code },
  ]);
  expect(all_page_errors.map(({ message }) => message)).toEqual(['Broken', 'Again']);
  // The count tells how many errors came before an entry: none for the first, one for both the
  // information and the second error, which does not count itself.
  expect(posted().map(({ session_count }) => session_count)).toEqual([0, 1, 1]);
  expect(request.mock.calls[0]).toEqual([
    'server-canonical://bug/client_log',
    'POST',
    expect.objectContaining({
      level: 'error',
      message: 'Broken',
      data: { a: 1, code: failure.args.code, stack: failure.stack },
      client_page_url: 'https://app.example',
      client_app_version: 'live',
      mode: 'run',
    }),
    expect.objectContaining({ fiber_id: failure.args.code }),
  ]);
});

test('the owner is told where the problem is, and so is the debugger', async () => {
  const logger = await start();
  const element_instance = { element: { get_name: () => 'Button A' } };
  // `display` is what the owner reads, in place of `raw`, with the element and the property put
  // before it.
  logger.owner_error('raw', { display: 'No such field', prop_name: 'text', element_instance });
  logger.owner_warn('Slow', { action: { display: () => 'Sign up' } });
  expect(printed.map(([method, text]) => [method, text])).toEqual([
    ['error', 'Element Button A - text No such field\n'],
    ['warn', 'Action Sign up - Slow\n'],
  ]);
  expect(reportError.mock.calls).toMatchObject([
    [{ type: 'element', instance: element_instance, error: { message: 'No such field' } }],
    [{ type: 'action', error: { message: 'Slow' } }],
  ]);
});

test('errors for people are less loud than faults', async () => {
  const logger = await start();
  const { ExpectedError, OwnerError, UserError } = await import('@/u/shared/errors');
  logger.log(new UserError('FILE_TOO_LARGE'));
  // The tag lowers how the error is printed but not how it is posted: `warn` on the console,
  // `error` on the server. An expected error is posted and not printed at all.
  logger.log(new OwnerError('Bad expression', { tags: { user_level: 'owner_warn' } }));
  logger.log(new ExpectedError('cancelled'));
  expect(printed.map(([method, text]) => [method, text])).toEqual([
    ['info', 'FILE_TOO_LARGE\n'],
    ['warn', 'Bad expression\n'],
  ]);
  expect(posted().map(({ level }) => level)).toEqual(['info', 'error', 'info']);
});

/** A request that was refused, and whose password stands in more places than one. */
async function refused() {
  const { UnexpectedError } = await import('@/u/shared/errors');
  return new UnexpectedError('correct horse is no password', {
    request_data: { data: JSON.stringify({ password: 'correct horse' }) },
  });
}

test('the secrets of an error are masked however deep it lies', async () => {
  const logger = await start();
  const err = await refused();
  // The error now contains itself, so masking has to come to an end on a circle.
  err.args.itself = err;
  logger.error('Unhandled promise rejection', { err });
  logger.warn('Several', { failures: [{ of: { user: err } }] });
  // Both entries must have gone out, or finding no password in them would prove nothing.
  expect(posted()).toHaveLength(2);
  expect(JSON.stringify([posted(), printed])).not.toContain('correct horse');
});

test('a log post that fails is printed without its secrets', async () => {
  const logger = await start();
  logger.warn('fine');
  // Plays the part of a failed post by calling the callback handed to `request`, with an error
  // that holds a password itself.
  request.mock.lastCall?.[3].cb(await refused());
  expect(printed).toEqual([['error', expect.stringContaining('is no password'), undefined]]);
  expect(printed.join()).not.toContain('correct horse');
});

test("the caller's record learns the code of its entry", async () => {
  const logger = await start();
  for (const log of [logger.error, logger.owner_error, logger.owner_warn]) {
    const data: { code?: string } = {};
    // The logger writes the code into the record it was given, so the caller can name the entry
    // afterwards.
    log('look', data);
    expect(data).toEqual({ code: posted().at(-1)?.data.code });
  }
});

test('the secrets of a failed request reach neither the server nor the console', async () => {
  const logger = await start();
  const { UnexpectedError } = await import('@/u/shared/errors');
  const frozen = { client_state: { other_data: { secure_list: ['frozen secret'] } } };
  const body = { email: 'a@b.example', password: 'correct horse', calls: [frozen] };
  const secrets = /correct horse|frozen secret|key-of-a-service|session=1/;
  // The secrets are known in different ways: the password by its field, the frozen one through
  // `secure_list`, the key through `bad_values_in_logs`, and the session by its header. Some stand
  // again in the message or the response, where they must be masked too.
  const failure = new UnexpectedError('refused: frozen secret', {
    request_data: { type: 'post', data: JSON.stringify(body) },
    response_body: 'key-of-a-service is not valid, nor is correct horse',
    headers_string: 'set-cookie: session=1\r\nage: 1',
  });
  logger.log(failure);
  expect(JSON.stringify([posted(), printed])).not.toMatch(secrets);
  // The masked data is still valid JSON, and the email in it can be read.
  expect(JSON.parse(posted()[0].data.request_data.data)).toMatchObject({ email: 'a@b.example' });
  // Masking works on a copy: the error itself keeps its values for the code that handles it.
  expect(JSON.stringify(failure.args)).toMatch(secrets);
});

test('objects of the running app are logged by name', async () => {
  const logger = await start();
  class Instance {
    everything = this;
    element = { get_name: () => 'Button A' };
  }
  // JSON has no form for the bigint `5n`, so the data can't be sent as a record and goes as one
  // text under `not_loggable`. The call below leaves it out, and each value then gets a form of
  // its own.
  logger.warn('look', { at: new Instance(), when: new Date(0), size: 5n, err: new Error('inner') });
  expect(posted()[0].data).toMatchObject({
    not_loggable: expect.stringContaining('"name":"Button A"'),
  });
  logger.warn('look', { at: new Instance(), when: new Date(0), err: new Error('inner') });
  expect(posted()[1].data).toMatchObject({
    at: { object: 'Instance', name: 'Button A' },
    when: '1970-01-01T00:00:00.000Z',
    err: { message: 'inner' },
  });
});

test.each([null, Object.freeze({ a: 1 })])(
  'data that takes no code is logged too: %j',
  async (data) => {
    const logger = await start();
    logger.warn('look', data as never);
    // Nothing can be written on null or a frozen record, so the code appears only in what is
    // posted. Spreading null adds nothing, which leaves the code alone in that case.
    expect(posted()[0].data).toEqual({ ...data, code: expect.any(String) });
  },
);

test('what the server told is not sent back, and logging never throws', async () => {
  const logger = await start();
  // The entry is printed but not posted, since the server knows of it already.
  logger.error('known', { server_generated: true });
  expect(request).not.toHaveBeenCalled();
  request.mockImplementationOnce(() => {
    throw new Error('no way out');
  });
  expect(() => logger.error('lost')).not.toThrow();
  // Two entries were logged, yet three errors are printed, as the post that threw is told on the
  // console too.
  expect(printed.map(([method]) => method)).toEqual(['error', 'error', 'error']);
});

test('what was logged before the backend is handed over', async () => {
  // No reset lies between this import and the one in `start`, so both get the same module, with
  // the early warning still waiting in it.
  const logger = await import('@/logger');
  logger.warn('early');
  await start();
  const { all_page_errors } = await import('@/u/shared/all_page_errors');
  expect(all_page_errors.map(({ message }) => message)).toEqual(['early']);
});
