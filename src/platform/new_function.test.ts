import { beforeEach, expect, test, vi } from 'vitest';
// The phone's own form.
import { new_function } from './new_function.ts';
import { for_phones } from './phone_script';

vi.mock('./phone_script', async (load) => {
  const own = await load<typeof import('./phone_script')>();
  return { ...own, for_phones: vi.fn(own.for_phones) };
});
const device = vi.hoisted(() => ({ has_room: true }));
vi.mock('./store', async (load) => {
  const { open_store } = await load<typeof import('./store')>();
  const open = (id: string) => {
    const store = open_store(id);
    const setItem: typeof store.setItem = (...entry) => {
      if (!device.has_room) throw new Error('No room');
      store.setItem(...entry);
    };
    return { ...store, setItem };
  };
  return { open_store: open };
});
beforeEach(() => vi.mocked(for_phones).mockClear());

const loop = (end: string) =>
  `const made = []; for (const y of [1, 2]) made.push(() => x + y); return made.map((f) => f())${end}
  //# sourceURL=PLUGIN_stars.js`;

test('what phones would misread is written anew once, as long as it stays the same', () => {
  const run = (end: string) => new_function('x', loop(end))(10);
  expect([run(''), run('')]).toEqual([
    [11, 12],
    [11, 12],
  ]);
  expect(for_phones).toHaveBeenCalledOnce();
  expect([run('[1]'), run('')]).toEqual([12, [11, 12]]);
  expect(for_phones).toHaveBeenCalledTimes(3);
  expect(new_function('x', 'return x')(5)).toBe(5);
  expect(for_phones).toHaveBeenCalledTimes(3);
});

test('it runs on a phone that has no room to keep what was made', () => {
  device.has_room = false;
  expect(new_function('x', loop('.length'))(10)).toBe(2);
});
