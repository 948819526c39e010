import { BottomTabBarHeightCallbackContext } from '@react-navigation/bottom-tabs';
import { useCallback, useContext, useLayoutEffect, useState } from 'react';
import { type LayoutChangeEvent, Platform } from 'react-native';
import {
  useAnimatedReaction,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import type { ElementInstance } from '@/core/element_instance';
import { ResponsiveElement } from '@/core/property_applications';
import * as sizes from '@/lang/evaluation/element_props';
import {
  non_bottom_padding_style,
  opacity_style,
  shadow_style,
  useSafeAreaStyle,
} from '@/native/style_hooks';
import { UnexpectedError } from '@/u/shared/errors';
import { container_style, in_container } from '../containerHandling';
import { useScreenSafeAreaInsets } from '../hooks/screen';
import { useWatcherSV } from '../hooks/watchers';
import type { NativeComponent } from '../nativeComponentRegistry';
import { useRootSizing } from '../navigation/rootSizing';
import { TabBarContext } from '../navigation/TabBarContext';
import { background_style } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { ElementView, element_look } from '../styles/element_look';
import {
  applyElementLayoutTransitions,
  convertLength,
  useElementLayoutTransitions,
} from '../styles/layoutHooks';
import { read, type Style, type StyleRule } from '../styles/rules';

const is_browser = Platform.OS === 'web';

/** Nothing holds the bar that could place it, so only its own size and margins count. */
export const getTabBarLayout = (instance: ElementInstance): Style => ({
  minHeight: convertLength(sizes.min_height_css(instance)) as Style['minHeight'],
  maxHeight: convertLength(sizes.max_height_css(instance)) as Style['maxHeight'],
  minWidth: convertLength(sizes.min_width_css(instance)) as Style['minWidth'],
  maxWidth: convertLength(sizes.max_width_css(instance)) as Style['maxWidth'],
  marginLeft: read(instance, 'margin_left') ?? 0,
  marginRight: read(instance, 'margin_right') ?? 0,
});

const layout_style: StyleRule = {
  get: getTabBarLayout,
  moves: {
    watched: () => ResponsiveElement.properties,
    keys: useElementLayoutTransitions,
    apply: applyElementLayoutTransitions,
  },
};

const at_the_bottom: StyleRule = {
  get: () => ({ position: 'absolute', left: 0, right: 0, bottom: 0 }),
};

const look = element_look(
  at_the_bottom,
  container_style,
  background_style,
  border_style,
  opacity_style,
  layout_style,
  non_bottom_padding_style,
  shadow_style,
);

/** The tabs of the app, which stay while its views change under them. */
export const TabBarElement: NativeComponent = ({ instance, children }) => {
  if (!useContext(TabBarContext)) throw new UnexpectedError('TabBar should be global');
  const root = useRootSizing();
  const tell_navigator = useContext(BottomTabBarHeightCallbackContext);
  const height = useSharedValue(0);
  const [top, set_top] = useState<number>();
  const measure = useCallback(
    ({ nativeEvent: { layout } }: LayoutChangeEvent) => {
      set_top(layout.y);
      height.set(layout.height);
    },
    [height],
  );
  // When the device is turned, the root and the bar tell their new places one after the other.
  useLayoutEffect(() => {
    if (top !== undefined) tell_navigator?.(root.height - top);
  }, [tell_navigator, root.height, top]);
  const safe_area = useSafeAreaStyle(instance, useScreenSafeAreaInsets());
  const slide = useSlide(instance, () => {
    'worklet';
    return height.get() || root.height;
  });
  return (
    <ElementView
      instance={instance}
      look={look}
      role="tablist"
      onLayout={measure}
      style={[slide, safe_area]}
    >
      {in_container(instance, children)}
    </ElementView>
  );
};
TabBarElement.looks = [look];

/** Takes the bar out of sight for as long as it is hidden; `distance` is a worklet. */
function useSlide(instance: ElementInstance, distance: () => number): Style {
  const read_hidden = () => instance.state('tab_bar_hidden') as boolean | undefined;
  const hidden = useWatcherSV(read_hidden, [instance], undefined);
  /** From 0, in its place, to 1. An app that opens without its bar shows none on its way out. */
  const way = useSharedValue(instance.state('tab_bar_hidden') ? 1 : 0);
  useAnimatedReaction(
    () => hidden.get(),
    (is_hidden, was_hidden) => {
      if (is_hidden === undefined || is_hidden === was_hidden) return;
      const target = is_hidden ? 1 : 0;
      way.set(typeof was_hidden === 'boolean' ? withTiming(target) : target);
    },
  );
  return useAnimatedStyle(() => ({
    transform: [{ translateY: way.get() * distance() }],
    pointerEvents: hidden.get() ? 'none' : 'auto',
    // The keyboard of a computer would reach it there, and a browser would then scroll to it.
    ...(is_browser && { visibility: way.get() === 1 ? 'hidden' : 'visible' }),
  })) as Style;
}
