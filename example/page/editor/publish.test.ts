/*
 * Loads a version while a simulated colleague keeps changing it, and checks that the parts belong
 * together.
 */
import { expect, test, vi } from 'vitest';
import { MemoryServer, open_browser } from '../../../test/editor_world.ts';

test('what is published was there at one moment, also when a colleague edits meanwhile', async () => {
  vi.useFakeTimers();
  const editor = await open_browser();
  await import('@/lang/lang');
  const { load_all } = await import('./publish.ts');
  const server = new MemoryServer('shop', { settings: { size: 0 }, styles: { size: 0 } });
  editor.open(server);
  // As of a large app: the parts arrive place by place.
  server.comes_by_key = () => true;
  // Both parts get the same number every 15 ms, nine times over, so a load that mixed two moments
  // would give two different sizes.
  let size = 0;
  const editing = setInterval(() => {
    size++;
    for (const part of ['styles', 'settings']) server.version.change([part, 'size'], size);
    if (size === 9) clearInterval(editing);
  }, 15);
  const loaded = load_all('test');
  // The clock is moved on before the result is awaited: with fake timers the load would otherwise
  // never end.
  await vi.advanceTimersByTimeAsync(10_000);
  const sizes = (await loaded).parts.flatMap((part) => part?.size ?? []);
  expect(sizes).toEqual([size, size]);
  vi.useRealTimers();
});
