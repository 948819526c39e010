/*
 * Checks that video_queue logs what a drawing function throws and still runs the next one. The
 * mock comes from vi.hoisted because vi.mock is moved above the imports and needs it there.
 */
import { expect, test, vi } from 'vitest';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { video_queue } from './video';

const log = vi.hoisted(() => vi.fn());
vi.mock('@/logger', async (load) => ({ ...(await load<object>()), log }));

test('a player that fails is reported, and the next one begins', async () => {
  const instance = { is_destroyed: () => false } as WebElementInstance;
  const failure = new Error('no player');
  const next = vi.fn();
  video_queue(() => {
    throw failure;
  }, instance);
  video_queue(next, instance);
  await expect.poll(() => next).toHaveBeenCalledTimes(1);
  expect(log).toHaveBeenCalledExactlyOnceWith(failure);
});
