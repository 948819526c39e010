import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MINUTE_MS } from '@/constants/time';
import { set_global_lib } from '@/lib';
import { Box } from '@/u/shared/async/autorun';
import { lib_of } from '../../../test/lib';
import { UserService } from './UserService';

let user: Box<{ id: string; logged_in: boolean }>;
let heartbeats: AbortSignal[];

beforeEach(() => {
  vi.useFakeTimers();
  heartbeats = [];
  user = Box<{ id: string; logged_in: boolean }>({ id: 'no_user', logged_in: false });
  set_global_lib(
    lib_of({
      current_user: () => ({ _id: () => user().id, is_logged_in: () => user().logged_in }),
      pageparam: { get: () => null },
      workflow: {},
      location: {
        get_query: () => ({}),
        post(address, _data, _cb, options) {
          expect(address).toBe('server://user/hi');
          heartbeats.push(options?.abort_signal as AbortSignal);
          return {};
        },
      },
    }),
  );
});
afterEach(() => vi.useRealTimers());

test('a heartbeat goes out every five minutes, in place of one without an answer', () => {
  new UserService().initialize();
  expect(heartbeats).toHaveLength(1);
  vi.advanceTimersByTime(10 * MINUTE_MS);
  expect(heartbeats.map(({ aborted }) => aborted)).toEqual([true, true, false]);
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
