/*
 * Plays the browser's part by keeping the two callbacks that the code hands to
 * `navigator.geolocation` and calling them with chosen positions. `settle` lets the reactive
 * updates finish between the steps.
 */
import { expect, test, vi } from 'vitest';
import { autorun, wait_for_updates } from '@/u/shared/async/autorun';
import { install_test_lib } from '../../test/data_types';
import { init } from './client_geolocation';
import { get_current_geographic_position } from './current_position';

test('who reads the position hears of moves that count', async () => {
  let answer: PositionCallback = () => {};
  let move: PositionCallback = () => {};
  vi.stubGlobal('navigator', {
    geolocation: {
      getCurrentPosition: (take: PositionCallback) => {
        answer = take;
      },
      watchPosition: (take: PositionCallback) => {
        move = take;
      },
    },
  });
  install_test_lib();
  init();
  const at = (latitude: number) =>
    ({ coords: { latitude, longitude: 13.3777 } }) as GeolocationPosition;
  const seen: unknown[] = [];
  autorun(() => seen.push(get_current_geographic_position()?.lat));
  const settle = () => new Promise((resume) => wait_for_updates(() => resume(null)));
  answer(at(52.516272));
  await settle();
  // Ten metres, then a hundred.
  move(at(52.516362));
  await settle();
  move(at(52.517172));
  await settle();
  // Latitudes come out with four decimals. The move of ten metres would have shown as 52.5164, so
  // its absence proves that it was ignored.
  expect(seen).toEqual([52.5163, 52.5172]);
});
