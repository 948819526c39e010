/*
 * Shows with two replaced platform calls that an address is opened whatever the platform's own
 * `canOpenURL` says, and that a failed opening doesn't reach the caller.
 */
import { Linking } from 'react-native';
import { expect, test, vi } from 'vitest';
import { canOpenURL, openURL } from './links.ts';

test('a phone opens the address of any app, and leaves alone what none opens', async () => {
  const opened = vi.spyOn(Linking, 'openURL').mockResolvedValue();
  // As where the built app doesn't name the other one.
  vi.spyOn(Linking, 'canOpenURL').mockResolvedValue(false);
  for (const address of ['chess:new-game', 'nobody:knows']) {
    if (await canOpenURL(address)) await openURL(address);
    // From the second address on, opening is refused; had that rejection come through, the loop
    // would throw.
    opened.mockRejectedValue(new Error('Could not open URL'));
  }
  expect(opened.mock.calls).toEqual([['chess:new-game'], ['nobody:knows']]);
});
