// @vitest-environment happy-dom
import { act } from 'react';
import { Animated as library } from 'react-native';
import { expect, test, vi } from 'vitest';
import { draw } from '../../test/draw';
import { Animated, late_value } from './late_animations';

/**
 * The types don't have this method of the library. It gives the value with its offset added.
 */
const at = (value: library.Value) => (value as unknown as { __getValue(): number }).__getValue();

// An offset of 10 and a value of 4 make 14. The sum is made before the value becomes 5, and still
// follows it: 2 × (10 + 5) = 30.
test('a value is what it was told before anybody asked, and then one of the platform', () => {
  const value = new Animated.Value(1);
  value.setOffset(10);
  value.setValue(4);
  expect(value).toBeInstanceOf(library.Value);
  expect(at(value)).toBe(14);
  const twice = Animated.add(value, value);
  value.setValue(5);
  expect(at(twice as library.Value)).toBe(30);
});

// The listener makes `read` a value that somebody has asked for before the event; `unread` is
// first looked at afterwards, and must have kept the 5.
test('an event reaches its values, read or not, and who listens', () => {
  const [read, unread] = [late_value(0), late_value(0)];
  const heard: number[] = [];
  read.addListener(({ value }) => heard.push(value));
  const listener = vi.fn();
  const tell = Animated.event([{ nativeEvent: { read, unread } }], { listener });
  const news = { nativeEvent: { read: 3, unread: 5 } };
  tell(news);
  expect(heard).toEqual([3]);
  expect(at(unread)).toBe(5);
  expect(listener).toHaveBeenCalledWith(news);
});

// The listener in the second run asks for the value before the animation starts. Both runs have to
// end alike.
test.each([false, true])(
  'what takes no time is there at its end, read before: %s',
  async (is_read) => {
    const value = late_value(0);
    if (is_read) value.addListener(() => {});
    const config = { duration: 0, toValue: 1, useNativeDriver: false };
    const animation = Animated.parallel([Animated.timing(value, config)]);
    // The animation calls back with its result, so the promise would stay open if the end were not
    // told.
    const end = await new Promise((tell_end) => animation.start(tell_end));
    expect(end).toEqual({ finished: true });
    expect(at(value)).toBe(1);
  },
);

// The value lies in a list of styles, where it has to be found, too. `act` lets the drawing finish
// before the view is looked at again.
test('a view follows the values that it is given', async () => {
  const opacity = late_value(0.25);
  const view = await draw(<Animated.View style={[{ opacity }]} />);
  expect(view.html()).toContain('opacity: 0.25');
  await act(async () => opacity.setValue(0.75));
  expect(view.html()).toContain('opacity: 0.75');
  await view.remove();
});
