// @vitest-environment happy-dom
import { BottomTabBarHeightContext } from '@react-navigation/bottom-tabs';
import { HeaderHeightContext } from '@react-navigation/elements';
import type { ReactNode } from 'react';
import Animated, { makeMutable } from 'react-native-reanimated';
import { expect, test, vi } from 'vitest';
import { draw, settle } from '../../../test/draw';
import { open_view, type StoredElements } from '../../../test/world';

// Hoisted so that the flag is set before the imports below run.
vi.hoisted(() => Object.assign(globalThis, { isNativeRuntime: true }));
// Only a bundler can join the modules of these.
vi.mock('@react-navigation/bottom-tabs', async () => ({
  BottomTabBarHeightContext: (await import('react')).createContext(undefined),
}));
// These insets come back in the expected values: 47 at the top and 34 at the bottom, wherever the
// device itself is kept clear of.
vi.mock('react-native-safe-area-context', () => ({
  useSafeAreaInsets: () => ({ top: 47, right: 0, bottom: 34, left: 0 }),
}));
vi.mock('@react-navigation/elements', async () => ({
  HeaderHeightContext: (await import('react')).createContext(undefined),
}));

import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { KeyboardContext } from '../scopes/KeyboardContext';
import { TabScreenContext } from '../scopes/TabScreenContext';
import { useListSafeArea, usePageSafeArea, useSafeAreaMarginPadding } from './safeAreaHandling';

const bar = { bar: { type: 'AppBar' } };
const list = { list: { type: 'VerticalList' } };

/** On a phone whose header is 91 points high, its tab bar 83 and its keyboard as said. */
async function show(view: ElementInstance, Shown: () => ReactNode, keyboard = 0) {
  // Stands for the tab bar's own element, apart from the view. `useOverlayInsets` watches its
  // `tab_bar_hidden`, so it is handed back for a test to change.
  const tab_bar = open_view({});
  const scope = {
    shouldHandleKeyboardEvents: true,
    keyboardAdjustment: makeMutable(keyboard),
    make_room: () => () => {},
  };
  // The header height has to be given even where no case uses it, since `useHeaderHeightCustom`
  // throws when the context is undefined.
  const { place } = await draw(
    <HeaderHeightContext value={91}>
      <BottomTabBarHeightContext value={83}>
        <TabScreenContext value={{ setHidden() {}, tabBarInstance: tab_bar }}>
          <KeyboardContext value={scope}>
            <Shown />
          </KeyboardContext>
        </TabScreenContext>
      </BottomTabBarHeightContext>
    </HeaderHeightContext>,
  );
  return { place, tab_bar, view };
}

const open = (elements: StoredElements, properties: AuthorValue) => {
  const view = open_view(elements, { definitions: { 'Element:Page': page_type(properties) } });
  return view;
};
/**
 * Turns plain properties into fields with defaults, so the view has these values without any being
 * set on it.
 */
const page_type = (properties: AuthorValue) => ({
  can_have_children: true,
  field_names: Object.fromEntries(
    Object.entries(properties).map(([name, value]) => [name, { default: value }]),
  ),
});

// A bar of the app counts in place of the device's inset, not on top of it. With an app bar the
// top is 91 rather than 47, and with a tab bar the bottom is 83 rather than 34. Without
// `show_safe_area` the device's insets are left out, and a view that one list fills gets 0 on both
// sides.
test.each<[string, StoredElements, AuthorValue, object]>([
  [
    'keeps clear of its bar and of the device',
    bar,
    { show_safe_area: true },
    { adjustmentBehavior: 'automatic', paddingTop: 91, paddingBottom: 34 },
  ],
  ['may use the whole screen', {}, {}, { adjustmentBehavior: 'never', paddingTop: undefined }],
  [
    'ends above the tab bar',
    {},
    { show_safe_area: true, show_tab_bar: true },
    { paddingTop: 47, paddingBottom: 83 },
  ],
  [
    'leaves it to the list that fills it',
    list,
    { show_safe_area: true, view_type: 'vertical_list' },
    { paddingTop: 0, paddingBottom: 0 },
  ],
])('a view %s', async (_, elements, properties, expected) => {
  const view = open(elements, properties);
  // The hook can only run while something is drawn, so the component hands its result out through
  // this variable; the latest draw wins.
  let room = {};
  const Shown = () => {
    room = usePageSafeArea(view);
    return null;
  };
  await show(view, Shown);
  expect(room).toMatchObject(expected);
});

// `show_safe_area` is not set here, so once the bar hides there is no inset of the device to fall
// back on and the padding goes from 83 to undefined.
test('a view takes the room of a tab bar that hides', async () => {
  const view = open({}, { show_tab_bar: true });
  let room: { paddingBottom?: number } = {};
  const Shown = () => {
    room = usePageSafeArea(view);
    return null;
  };
  const { tab_bar } = await show(view, Shown);
  expect(room.paddingBottom).toBe(83);
  tab_bar.state('tab_bar_hidden', true);
  await settle();
  expect(room.paddingBottom).toBeUndefined();
});

// Only a list whose parent is the page itself gets paddings. The one inside the group gets an
// empty object, though it stands in the same view.
test('a list keeps clear of the device where it fills its view', async () => {
  const groups = { group: { elements: list }, ...list };
  const view = open(groups, { show_safe_area: true });
  const [group, filling] = view.children as [ElementInstance, ElementInstance];
  // Collects the results of every draw, so the comparison below also holds the component to a
  // single one.
  const rooms: object[] = [];
  const Shown = () => {
    rooms.push(useListSafeArea(filling), useListSafeArea(group.children[0] as ElementInstance));
    return null;
  };
  await show(view, Shown);
  expect(rooms).toEqual([{ paddingTop: 47, paddingBottom: 34 }, {}]);
});

// Outside, the larger of inset and keyboard is added to the margin: 10 + max(34, 300) = 310, and
// 10 + max(34, 0) = 44. Inside, the margin stays 10 and already covers part of the inset, so the
// padding grows by the rest: 5 + (34 - 0 - 10) = 29.
test.each([
  ['outer', 300, { bottom: '310px', paddingBottom: '5px' }],
  ['outer', 0, { bottom: '44px', paddingBottom: '5px' }],
  ['inner', 0, { bottom: '10px', paddingBottom: '29px' }],
] as const)(
  'clear of the bottom from its %s side, with a keyboard of %i',
  async (mode, keyboard, expected) => {
    const properties = { margin_bottom: 10, padding_bottom: 5 };
    const view = open({ floating: { properties } }, {});
    const [floating] = view.children as [ElementInstance];
    const Shown = () => {
      const { insetStyle, paddingStyle } = useSafeAreaMarginPadding(floating, mode, ['bottom'], {
        addKeyboard: true,
      });
      // Both styles go on one view, because each mode splits the distance between them
      // differently.
      return <Animated.View testID="it" style={[insetStyle, paddingStyle]} />;
    };
    const { place } = await show(view, Shown, keyboard);
    expect(place.querySelector<HTMLElement>('[data-testid=it]')?.style).toMatchObject(expected);
  },
);
