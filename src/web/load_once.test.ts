import { expect, test } from 'vitest';
import { load_once } from './load_once';

test('what has loaded is shared, and what failed is tried again', async () => {
  const answers = [Promise.reject(new Error('no network')), Promise.resolve('widget')];
  const load = load_once(() => answers.shift() ?? Promise.reject(new Error('asked too often')));
  await expect(Promise.all([load(), load()])).rejects.toThrow('no network');
  expect(await Promise.all([load(), load()])).toEqual(['widget', 'widget']);
  expect(await load()).toBe('widget');
});
