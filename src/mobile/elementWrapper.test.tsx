// @vitest-environment happy-dom
import { type HostInstance, View } from 'react-native';
import { expect, test, vi } from 'vitest';
import { draw } from '../../test/draw';
import { open_view } from '../../test/world';

vi.hoisted(() => Object.assign(globalThis, { isNativeRuntime: true }));
const device = vi.hoisted(() => ({ hear: undefined as unknown }));
vi.mock('@/platform/gesture_device', () => ({
  device: { createGestureHandler() {} },
  next_tag: () => 1,
  attach(_tag: number, _view: unknown, hear: unknown) {
    device.hear = hear;
  },
  detach() {},
}));

import type { HearGesture } from '@/platform/gesture_device';
import { ElementWrapper } from './elementWrapper';

const size = { offsetWidth: 100, offsetHeight: 50 };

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
  const news = { ...at, absoluteX: at.x, absoluteY: at.y + 600, handlerTag: 1, pointerType: 0 };
  hear({ ...news, oldState: 0, state: 2 });
  hear({ ...news, oldState: 2, state: 4 });
  hear({ ...news, oldState: 4, state: 5 });
  expect(answers).toEqual(answered);
  expect(instance.state('is_pressed')).toBe(false);
});
