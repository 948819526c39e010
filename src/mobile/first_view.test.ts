import { expect, test, vi } from 'vitest';
import { register_logger } from '@/logger';
import { after_first_view, stop_waiting } from './first_view';

test('one thing that fails after the first view keeps no other from running', () => {
  const log = vi.fn();
  register_logger({ log });
  const update = vi.fn();
  after_first_view(() => {
    throw new Error('This phone has no notifications');
  });
  after_first_view(update);
  stop_waiting();
  expect(update).toHaveBeenCalledOnce();
  expect(log).toHaveBeenCalledOnce();
});
