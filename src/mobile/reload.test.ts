/*
 * Plays a reload that fails while the app rests in the background. Mocks of expo and `AppState`
 * let the test fail the first load, then tell the state changes by hand.
 */
import { AppState, type AppStateStatus } from 'react-native';
import { expect, test, vi } from 'vitest';

const { load } = vi.hoisted(() => ({ load: vi.fn(async () => {}) }));
vi.mock('expo', () => ({ reloadAppAsync: load }));

import { reload } from './reload';

test('an app whose window the system has closed is loaded when its user comes back', async () => {
  const state = vi.spyOn(AppState, 'currentState', 'get').mockReturnValue('background');
  const remove = vi.fn();
  let tell = (_state: AppStateStatus) => {};
  const follow = vi.spyOn(AppState, 'addEventListener').mockImplementation((_, listener) => {
    tell = listener;
    return { remove };
  });
  const failure = new Error('There is no window');
  load.mockRejectedValueOnce(failure);
  const end = reload();
  await vi.waitFor(() => expect(follow).toHaveBeenCalled());
  // The count is checked before each state is told: after 'inactive' there is still one load, and
  // only 'active' brings the second.
  for (const state of ['inactive', 'active'] as const) {
    expect(load).toHaveBeenCalledTimes(1);
    tell(state);
  }
  await end;
  expect([load.mock.calls.length, remove.mock.calls.length]).toEqual([2, 1]);

  state.mockReturnValue('active');
  // With the app in front nothing is waited for, and the caller gets the very same error.
  load.mockRejectedValueOnce(failure);
  await expect(reload()).rejects.toBe(failure);
});
