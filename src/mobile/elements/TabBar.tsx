import { BottomTabBarHeightCallbackContext } from '@react-navigation/bottom-tabs';
import { useContext, useLayoutEffect, useRef, useState } from 'react';
import { type LayoutRectangle, Platform } from 'react-native';
import {
  useAnimatedReaction,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import type { ElementInstance } from '@/core/element_instance';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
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
import { useWatcher, useWatcherSV } from '../hooks/watchers';
import type { NativeComponent } from '../nativeComponentRegistry';
import { useRootSizing } from '../navigation/rootSizing';
import { TabBarContext } from '../navigation/TabBarContext';
import { background_style } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { ElementView, element_look, view_ref } from '../styles/element_look';
import { convertLength, useElementLayoutTransitions } from '../styles/layoutHooks';
import { MovedView } from '../styles/moved_view';
import { applyElementLayoutTransitions } from '../styles/movements';
import { type Rests, useRest } from '../styles/rest';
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
    get apply() {
      return applyElementLayoutTransitions;
    },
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
  const [frame, set_frame] = useState<LayoutRectangle>();
  const top = frame?.y;
  // When the device is turned, the root and the bar tell their new places one after the other.
  useLayoutEffect(() => {
    if (top !== undefined) tell_navigator?.(root.height - top);
  }, [tell_navigator, root.height, top]);
  const safe_area = useSafeAreaStyle(instance, useScreenSafeAreaInsets());
  // A browser tells of no height that changes by padding alone.
  useLayoutEffect(() => {
    const { current: bar } = view_ref(instance);
    if (frame && bar) set_frame({ ...frame, y: bar.offsetTop, height: bar.offsetHeight });
  }, [safe_area.paddingBottom]);
  // Always the same, since React would put a new one in place of what the bar has been moved to.
  const [at_first] = useState(() => hidden_of(instance) && out_of_sight(root.height));
  const [rest, rests] = useRest();
  const is_hidden = useWatcher(() => !!hidden_of(instance), [instance]);
  return (
    <>
      <ElementView
        {...(is_hidden && not_read_out)}
        instance={instance}
        look={look}
        role="tablist"
        collapsable={false}
        onLayout={({ nativeEvent: { layout } }) => set_frame(layout)}
        style={[at_first, safe_area]}
        at_rest={rest}
      >
        {in_container(instance, children)}
      </ElementView>
      <Slide instance={instance} distance={frame?.height || root.height} rests={rests} />
    </>
  );
};
TabBarElement.looks = [look];

const hidden_of = (instance: ElementInstance) =>
  instance.state('tab_bar_hidden') as boolean | undefined;

/** An app that opens without its bar shows none on its way out. */
const out_of_sight = (distance: number, way = 1, is_hidden = true) => {
  'worklet';
  return {
    transform: [{ translateY: way * distance }],
    pointerEvents: is_hidden ? 'none' : 'auto',
    // The keyboard of a computer would reach it there, and a browser would then scroll to it.
    ...(is_browser && { visibility: way === 1 ? 'hidden' : 'visible' }),
  } as Style;
};

/** An iPhone's screen reader also finds what lies beyond the screen. */
const not_read_out = {
  accessibilityElementsHidden: true,
  importantForAccessibility: 'no-hide-descendants',
} as const;

interface SlideProps {
  instance: ElementInstance;
  /** In points. */
  distance: number;
  rests: Rests;
}

/** Takes the bar out of sight for as long as it is hidden. Until that changes the bar is a plain view. */
function Slide(props: SlideProps) {
  const is_hidden = useWatcher(() => hidden_of(props.instance), [props.instance]);
  const before = useRef(is_hidden);
  const moves = useRef(false);
  moves.current ||= !!is_hidden !== !!before.current;
  if (moves.current) return <MovingBar {...props} before={before.current} />;
  before.current = is_hidden;
  return null;
}

function MovingBar({
  instance,
  distance,
  rests,
  before,
}: SlideProps & { before: boolean | undefined }) {
  const hidden = useWatcherSV(() => hidden_of(instance), [instance], undefined);
  /** From 0, in its place, to 1. */
  const way = useSharedValue(before ? 1 : 0);
  useAnimatedReaction(
    () => hidden.get(),
    (is_hidden, last) => {
      const was_hidden = last ?? before;
      if (is_hidden === undefined || is_hidden === was_hidden) return;
      const target = is_hidden ? 1 : 0;
      way.set(typeof was_hidden === 'boolean' ? withTiming(target) : target);
    },
  );
  const style = useAnimatedStyle(() => out_of_sight(distance, way.get(), !!hidden.get()));
  return <MovedView view={view_ref(instance)} style={style} rests={rests} />;
}
