/*
 * Queues work through `after_first_view` and `work_when_idle`, then starts the queue by hand under
 * fake timers, so that `done` shows the order in which things ran.
 */
import { expect, test, vi } from 'vitest';
import { register_logger } from '@/logger';
import { after_first_view } from './first_view';
import { begin_idle_work, work_when_idle } from './idle';

test('what nobody waits for is done after the first view, piece by piece, whatever fails', () => {
  vi.useFakeTimers();
  const log = vi.fn();
  register_logger({ log });
  const done: string[] = [];
  after_first_view(() => {
    throw new Error('This phone has no notifications');
  });
  let pieces = 2;
  work_when_idle(() => {
    done.push('piece');
    setTimeout(() => done.push('touch'));
    // The first run leaves 1 and asks for another; the second leaves 0 and ends the work.
    return --pieces > 0;
  });
  after_first_view(() => done.push('update'));
  after_first_view(() => done.push('taken back'))();
  vi.runAllTimers();
  expect(done).toEqual([]);
  begin_idle_work();
  vi.runAllTimers();
  expect(done).toEqual(['piece', 'touch', 'piece', 'touch', 'update']);
  expect(log).toHaveBeenCalledOnce();
});
