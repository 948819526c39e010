/*
 * Draws a group outside the layout of its parent, through a portal whose host belongs to the sheet
 * around it or, without one, to the route. The name of the host is the layer, front or back,
 * followed by what `useHostKey` returns. Within the portal, an outer view takes the insets and
 * aligns the group from side to side; the inner `ElementView` carries its look, its sizing, its
 * vertical alignment and the shift with which it follows scrolling.
 */
import { Portal } from '@gorhom/portal';
import { NavigationRouteContext } from '@react-navigation/native';
import { useContext } from 'react';
import { StyleSheet, type ViewStyle } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import { getSafeAreaSides } from '@/core/core_elements/shared/safe_area';
import type { ElementInstance } from '@/core/element_instance';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import * as sizes from '@/lang/evaluation/element_props';
import { opacity_style, shadow_style } from '@/native/style_hooks';
import { UnexpectedError } from '@/u/shared/errors';
import { container_style, in_container } from '../containerHandling';
import { useProperties, useWatcher } from '../hooks/watchers';
import type { NativeComponent } from '../nativeComponentRegistry';
import { PORTAL_ABOVE_ELEMENTS, PORTAL_BELOW_ELEMENTS } from '../portals';
import { usePlace } from '../scopes/place';
import { SheetContext } from '../scopes/SheetContext';
import { useScrollPosition } from '../scrollPosition';
import { background_style } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { ElementView, element_look } from '../styles/element_look';
import { convertLength, useElementLayoutTransitions } from '../styles/layoutHooks';
import { mapTransition, UNLIMITED } from '../styles/movements';
import type { Style } from '../styles/rules';
import { useOverlayInsets, useSafeAreaMarginPadding } from '../styles/safeAreaHandling';
import type { TransitionData } from '../styles/transitions';

/**
 * The group is an item of a row. Unless its width fits the content, it starts at 0 and grows into
 * the row, within the minimum and maximum. A height that doesn't fit the content is that of the
 * whole surrounding view.
 */
export function getFloatingGroupSizing(instance: ElementInstance): Style {
  return {
    minHeight: convertLength(sizes.min_height_css(instance)),
    maxHeight: convertLength(sizes.max_height_css(instance)),
    minWidth: convertLength(sizes.min_width_css(instance)),
    maxWidth: convertLength(sizes.max_width_css(instance)),
    ...(sizes.is_fitting_width(instance) ? { width: 'auto', flexGrow: 0 } : { flex: 1, width: 0 }),
    height: sizes.is_fitting_height(instance) ? 'auto' : '100%',
  } as Style;
}

/**
 * Runs as a worklet on the UI thread. A limit that isn't set still needs a number to move from or
 * to: 0 for a minimum, `UNLIMITED` for a maximum. The transitions are taken by position, so their
 * order has to match what `useElementLayoutTransitions` delivers.
 */
export function applyFloatingGroupLayoutTransitions(
  style: Style,
  [min_width, max_width, min_height, max_height]: TransitionData,
): Style {
  'worklet';
  return {
    ...style,
    minWidth: mapTransition(style.minWidth ?? 0, min_width),
    maxWidth: mapTransition(style.maxWidth ?? UNLIMITED, max_width),
    minHeight: mapTransition(style.minHeight ?? 0, min_height),
    maxHeight: mapTransition(style.maxHeight ?? UNLIMITED, max_height),
  };
}

const look = element_look(
  container_style,
  background_style,
  border_style,
  {
    get: getFloatingGroupSizing,
    moves: {
      watched: () => ResponsiveElement.properties,
      keys: useElementLayoutTransitions,
      apply: applyFloatingGroupLayoutTransitions,
    },
  },
  opacity_style,
  shadow_style,
);

/**
 * Becomes `justifyContent` of the outer row, whose main axis is the horizontal one. A key that
 * isn't in the map gives `undefined` and leaves the style unset.
 */
const across = new Map([
  ['left', 'flex-start'],
  ['right', 'flex-end'],
  ['center', 'center'],
] as const);
/**
 * Becomes `alignSelf` of the group, which in a row is its vertical place. With `both`, a group
 * kept lower than the screen by its maximum height stands in the middle, not at an edge.
 */
const down = new Map([
  ['top', 'flex-start'],
  ['bottom', 'flex-end'],
  ['both', 'center'],
  ['none', 'flex-start'],
] as const);

/**
 * The keys are the properties to read, the values what holds while one is missing. Results are
 * taken by position, so `safe_area_behavior` has to stay before `parallax`.
 */
const everywhere = { safe_area_behavior: 'none', parallax: 1 };

/** Stays in its place on the screen, over or under the elements of its view or sheet. */
export const FloatingGroupElement: NativeComponent = ({ instance, children }) => {
  const from_place = usePlace();
  const key = useHostKey();
  // Reads a property while drawing, without a watcher, unlike the two that go through
  // `useProperties`.
  const fixed = (name: string) => instance.get_static_property(name);
  const host = fixed('float_zindex') === 'front' ? PORTAL_ABOVE_ELEMENTS : PORTAL_BELOW_ELEMENTS;

  const [safe_area_behavior, parallax] = useProperties(instance, Object.keys(everywhere));
  const sides = useWatcher(() => getSafeAreaSides(instance), [instance]) ?? [];
  const { insetStyle, paddingStyle } = useSafeAreaMarginPadding(
    instance,
    safe_area_behavior ?? everywhere.safe_area_behavior,
    sides,
    { overriddenInsets: useOverlayInsets(instance), addKeyboard: !!fixed('avoid_keyboard') },
  );
  const scrolled = useScrollPosition();
  const speed = parallax ?? everywhere.parallax;
  // At a speed of 1 the group stays put. At a scroll position of 100, a speed of 0.75 moves it
  // down by 25 and a speed of 2 moves it up by 100.
  const follows = useAnimatedStyle(() =>
    speed === 1 ? {} : { transform: [{ translateY: scrolled.get() * (1 - speed) }] },
  );

  return (
    <Portal hostName={host + key}>
      {from_place(
        <Animated.View
          // A browser doesn't know this value in the style of an animated view.
          pointerEvents="box-none"
          style={[
            styles.around,
            { justifyContent: across.get(fixed('floating_reference_horizontal_resp')) },
            insetStyle,
          ]}
        >
          <ElementView
            instance={instance}
            look={look}
            style={[
              paddingStyle as ViewStyle,
              follows as ViewStyle,
              { alignSelf: down.get(fixed('floating_reference')) },
            ]}
          >
            {in_container(instance, children)}
          </ElementView>
        </Animated.View>,
      )}
    </Portal>
  );
};
FloatingGroupElement.looks = [look];

/** The end of the names of the hosts around a component. */
function useHostKey(): string {
  const { hasSheetAncestor, sheetId } = useContext(SheetContext);
  const route = useContext(NavigationRouteContext);
  // Asked before the route, so a group in a sheet goes to the hosts of the sheet even with a route
  // around it. A sheet with the id `abc` gives `.abc`, a route its bare key.
  if (hasSheetAncestor) return `.${sheetId}`;
  // With neither a sheet nor a route there is no host to name, so drawing stops here with a
  // reason.
  if (!route) {
    throw new UnexpectedError(
      "Couldn't find a route object. Is your component inside a screen in a navigator?",
    );
  }
  return route.key;
}

/**
 * The direction is what makes `across` horizontal and `down` vertical; in a column the two would
 * swap.
 */
const styles = StyleSheet.create({ around: { position: 'absolute', flexDirection: 'row' } });
