import { expect, test } from 'vitest';
import { ensure_kestro_error, OwnerError, UnexpectedError } from './errors';

test('what was thrown becomes an error of the family, and one of it stays itself', () => {
  const own = new OwnerError('own');
  expect(ensure_kestro_error(own)).toBe(own);

  const foreign = new TypeError('not a function');
  const { message, stack } = ensure_kestro_error(foreign);
  expect([message, stack]).toEqual([foreign.message, foreign.stack]);

  for (const thrown of ['a text', null, undefined, Object.create(null)]) {
    expect(ensure_kestro_error(thrown)).toBeInstanceOf(UnexpectedError);
  }
  expect(ensure_kestro_error('a text').message).toBe('a text');
});
