// @vitest-environment happy-dom
import { type HostInstance, View } from 'react-native';
import { expect, test, vi } from 'vitest';
import { draw } from '../../test/draw';
import { open_view } from '../../test/world';

// Hoisted above the imports, so that modules which read the flag while loading already find it.
vi.hoisted(() => Object.assign(globalThis, { isNativeRuntime: true }));
/**
 * The mock's factory is moved above the imports as well, so what it refers to has to be hoisted
 * with it.
 */
const device = vi.hoisted(() => ({ hear: undefined as unknown }));
vi.mock('@/platform/gesture_device', () => ({
  device: { createGestureHandler() {} },
  next_tag: () => 1,
  // Keeps the wrapper's listener, through which a test plays the phone's gesture events. The tag
  // is always 1, the same as `handlerTag` in `news`.
  attach(_tag: number, _view: unknown, hear: unknown) {
    device.hear = hear;
  },
  detach() {},
}));

import type { HearGesture } from '@/platform/gesture_device';
import { ElementWrapper } from './elementWrapper';

const size = { offsetWidth: 100, offsetHeight: 50 };

const place = { x: 5, y: 5, absoluteX: 5, absoluteY: 5 };
const news = { ...place, handlerTag: 1, pointerType: 0, numberOfPointers: 1 };

test('an element that goes while a finger holds it is no longer pressed when it comes back', async () => {
  const [instance] = open_view({ held: { type: 'Group' } }).children;
  if (!instance) throw new Error('Not drawn');
  const viewRef = { current: { ...size } as unknown as HostInstance };
  const { remove } = await draw(
    <ElementWrapper
      instance={instance}
      viewRef={viewRef}
      gestureType="tap"
      gestureCallback={() => {}}
    >
      <View />
    </ElementWrapper>,
  );
  // No further event follows this one, so the press can only be ended by the removal itself.
  (device.hear as HearGesture)({ ...news, oldState: 0, state: 2 });
  expect(instance.state('is_pressed')).toBe(true);
  await remove();
  expect(instance.state('is_pressed')).toBe(false);
});

// The view is 100 by 50, so y = 25 lies within it and y = 60 below it. Without a size there is
// nothing to measure against, and the same y = 60 is answered.
test.each([
  ['in its middle', size, { x: 50, y: 25 }, ['tap']],
  ['beside it', size, { x: 50, y: 60 }, []],
  ['where it has no size yet', {}, { x: 50, y: 60 }, ['tap']],
])('a tap on a view that the phone has moved by itself, %s', async (_, view, at, answered) => {
  const [instance] = open_view({ tapped: { type: 'Group' } }).children;
  if (!instance) throw new Error('Not drawn');
  // React still believes it to be at the top.
  const getBoundingClientRect = () => ({ left: 0, top: 0, width: 100, height: 50 });
  const viewRef = { current: { ...view, getBoundingClientRect } as unknown as HostInstance };
  const answers: string[] = [];
  await draw(
    <ElementWrapper
      instance={instance}
      viewRef={viewRef}
      gestureType="tap"
      gestureCallback={(gesture) => answers.push(gesture)}
    >
      <View />
    </ElementWrapper>,
  );
  const hear = device.hear as HearGesture;
  // The place on the screen is 600 further down than the one within the view: the middle tap has y
  // = 25 but `absoluteY` = 625, far outside the rectangle from 0 to 50. Only the place within the
  // view, held against its offset size, gives the expected answers.
  const there = { ...news, ...at, absoluteX: at.x, absoluteY: at.y + 600 };
  // Each `oldState` is the `state` of the event before it, so the three make one unbroken gesture.
  hear({ ...there, oldState: 0, state: 2 });
  hear({ ...there, oldState: 2, state: 4 });
  hear({ ...there, oldState: 4, state: 5 });
  expect(answers).toEqual(answered);
  // Holds for the refused tap too: no press may be left behind when nothing was answered.
  expect(instance.state('is_pressed')).toBe(false);
});
