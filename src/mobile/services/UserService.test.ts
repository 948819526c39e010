import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { set_global_lib } from '@/lib';
import { Box } from '@/u/shared/async/autorun';
import { UserService } from './UserService';

const MINUTE = 60000;

let user: Box<{ id: string; logged_in: boolean }>;
/** Ends the heartbeat that is on its way. */
let answers: Array<(failure?: unknown) => void>;

beforeEach(() => {
  vi.useFakeTimers();
  answers = [];
  user = Box<{ id: string; logged_in: boolean }>({ id: 'no_user', logged_in: false });
  set_global_lib({
    current_user: () => ({ _id: () => user().id, is_logged_in: () => user().logged_in }),
    pageparam: { get: () => null },
    workflow: {},
    location: {
      get_query: () => ({}),
      post(address: string, _data: unknown, answer: () => void) {
        expect(address).toBe('server://user/hi');
        answers.push(answer);
      },
    },
  } as never);
});
afterEach(() => vi.useRealTimers());

test('a heartbeat goes out every five minutes, but never beside an unsettled one', () => {
  const service = new UserService();
  service.initialize();
  vi.advanceTimersByTime(11 * MINUTE);
  expect(answers).toHaveLength(1);
  answers[0]?.(new Error('no server'));
  vi.advanceTimersByTime(5 * MINUTE);
  expect(answers).toHaveLength(2);
  vi.advanceTimersByTime(30 * MINUTE);
  expect(answers).toHaveLength(2);
  answers[1]?.();
  vi.advanceTimersByTime(5 * MINUTE);
  expect(answers).toHaveLength(3);
});

test('those who watch the login hear of every change of the user', async () => {
  const service = new UserService();
  const heard: boolean[] = [];
  const opted_in = vi.fn();
  service.on_logged_in_status((logged_in) => heard.push(logged_in));
  service.on_cookie_opt_in(opted_in);
  expect(service.get_logged_in_status()).toBeUndefined();
  service.initialize();

  for (const state of [
    { id: 'visitor', logged_in: false },
    { id: 'ann', logged_in: true },
    { id: 'ann', logged_in: true },
    { id: 'no_user', logged_in: false },
  ]) {
    user(state);
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(heard).toEqual([false, false, true, false]);
  expect(service.get_logged_in_status()).toEqual({ loggedIn: false });
  expect(opted_in).toHaveBeenCalledOnce();
});
