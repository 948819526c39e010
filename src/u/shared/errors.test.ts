/*
 * Follows errors from the throw to the log: any thrown value is turned into a member of the
 * family, records of the server are rebuilt by class name, and context is added while an error
 * passes up. Several cases rest on the error staying the same object, since callers may already
 * hold it.
 */
import { expect, test, vi } from 'vitest';
import { ClientError, Redirect } from '@/server/server_errors';
import * as errors from './errors';
import { register_logger } from './log_queue';

const { ensure_kestro_error, OwnerError, UnexpectedError, UserError } = errors;

test('what was thrown becomes an error of the family, and one of it stays itself', () => {
  const own = new OwnerError('own');
  expect(ensure_kestro_error(own)).toBe(own);

  const foreign = new TypeError('not a function');
  const { message, stack } = ensure_kestro_error(foreign);
  expect([message, stack]).toEqual([foreign.message, foreign.stack]);

  // `Object.create(null)` has no `toString`, so `String()` would throw on it; the text for the
  // message has to come from `inspect`.
  for (const thrown of ['a text', null, undefined, Object.create(null)]) {
    expect(ensure_kestro_error(thrown)).toBeInstanceOf(UnexpectedError);
  }
  expect(ensure_kestro_error('a text').message).toBe('a text');
});

test('a user error has a code, a text, or both', () => {
  expect(new UserError('FILE_TOO_LARGE')).toMatchObject({ message: 'FILE_TOO_LARGE', args: {} });
  expect(new UserError(null, 'Sorry')).toMatchObject({ message: '', args: { display: 'Sorry' } });
});

// `ClientError` is not in the table of `errors.ts` and is found only once it is registered.
// "constructor" would hit an inherited member if the table were a plain object; a `Map` has no
// such key.
test.each([
  ['DeprecatedVersionError', errors.DeprecatedVersionError],
  ['UserError', UserError],
  ['ClientError', ClientError],
  ['SomethingNew', UnexpectedError],
  ['constructor', UnexpectedError],
])('a server error of the class %s', (error_class, expected) => {
  const args = { can_update_via_refresh: true };
  const rebuilt = errors.from_json_client({ error_class, message: 'OUTDATED', args });
  expect(rebuilt).toBeInstanceOf(expected);
  expect(rebuilt).toMatchObject({ message: 'OUTDATED', args });
});

test('a redirect of the server keeps its way', () => {
  const args = { status: 302, url: 'https://kestro.example' };
  expect(errors.from_json_client({ error_class: 'Redirect', args })).toEqual(
    new Redirect(302, 'https://kestro.example'),
  );
});

test('context is added to the error that passes, once', () => {
  const failure = new OwnerError('Broken', { a: 1 });
  const fail = () => {
    throw failure;
  };
  // The same failure passes twice. The second time its message already ends with the text, so
  // nothing is appended.
  const read = () => errors.error_append('with limited_rollout: x', fail);
  expect(read).toThrow(failure);
  expect(read).toThrow(failure);
  expect(failure.message).toBe('Broken with limited_rollout: x');
  expect(() => errors.error_append_args({ entry: 2 }, fail)).toThrow(failure);
  expect(failure.args).toEqual({ a: 1, entry: 2 });
  expect(errors.error_append_args({}, () => 3)).toBe(3);
});

test('a captured stack begins at its caller and has the depth asked for', () => {
  // Skipping one frame drops `inner`, and a depth of one keeps `outer` alone. The pattern allows
  // no further line after it.
  const inner = () => errors.capture_stack('made here', 1, 1);
  function outer() {
    return inner();
  }
  expect(outer()).toMatch(/^made here\n.*outer[^\n]*$/);
});

test('an error of a derived value is reported and not thrown', () => {
  const log = vi.fn();
  register_logger({ log });
  errors.propagated_error('computing the width', new OwnerError('Broken', { a: 1 }));
  // The logged data also holds the stack, hence the partial match.
  expect(log).toHaveBeenCalledWith(
    'error',
    'computing the width: Broken',
    expect.objectContaining({ a: 1 }),
  );
});
