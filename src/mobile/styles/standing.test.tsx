// @vitest-environment happy-dom
import { act, useRef } from 'react';
import { type HostInstance, View } from 'react-native';
import { expect, test, vi } from 'vitest';
import { draw } from '../../../test/draw';

vi.hoisted(() => Object.assign(globalThis, { isNativeRuntime: true }));
/**
 * Hoisted along with the mock that fills it in. `settle` is replaced whenever the mocked component
 * draws, and the test calls it to play the library's part.
 */
const library = vi.hoisted(() => ({ settle: (_: object) => {} }));
// On phones it hands over where a view has come to rest, as a second style, and forgets it.
vi.mock('react-native-reanimated', async () => {
  const { createElement, useState } = await import('react');
  const createAnimatedComponent = (Inner: never) =>
    function Moved({ style, ...props }: { style: object }) {
      const [settled, settle] = useState<object>();
      library.settle = settle;
      // `Elsewhere` takes the second entry of the style as the place of rest, so there is none
      // until `settle` is called.
      return createElement(Inner, {
        ...props,
        style: settled ? [style, settled] : [style],
      } as never);
    };
  return { default: { createAnimatedComponent }, useAnimatedStyle: (make: () => object) => make() };
});
// With no style from the movement itself, the new width can reach the view only by way of `rests`.
vi.mock('./movements', () => ({ move: () => ({}) }));

import type { ElementInstance } from '@/core/element_instance';
import { Mover, useStanding } from './standing';
import type { MovingStyle } from './transitions';

/**
 * Makes a new array on each call, which `useStanding` needs to see a change at all.
 */
const wide = (width: number): MovingStyle[] => [
  { style: { width }, transitions: [], apply: (style) => style },
];
/**
 * The same object for both draws; another instance would be drawn afresh instead of moved.
 */
const instance = {} as ElementInstance;

function Moving({ moving }: { moving: MovingStyle[] }) {
  const view = useRef<HostInstance>(null);
  const { still, way } = useStanding(instance, moving);
  return (
    <>
      <View ref={view} style={still} />
      {way && <Mover way={way} view={view} />}
    </>
  );
}

test('a view stands still until it moves, and is drawn where it has come to rest', async () => {
  const { place, redraw } = await draw(<Moving moving={wide(10)} />);
  const width = () => place.querySelector('div')?.style.width;
  expect(width()).toBe('10px');
  // The library moves it from here.
  await redraw(<Moving moving={wide(50)} />);
  // The plain view keeps its first style while the mover is in charge.
  expect(width()).toBe('10px');
  // The resting style passes through `Elsewhere` to `useRest`, which lays 50 over the 10 that is
  // still held.
  await act(async () => library.settle({ width: 50 }));
  expect(width()).toBe('50px');
});
