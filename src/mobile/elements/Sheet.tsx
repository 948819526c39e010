/*
 * Shows an element's content in a modal sheet of the bottom-sheet library. Messages of the
 * instance open and close it through a SheetPresence, and a dismissal by the library comes back as
 * a call that hides the element. The content's height is measured, taken once it rests and turned
 * into snap points, so the sheet can fit what it holds. Heights and position also go into the
 * instance's state. Inside, SheetScopes replaces contexts of the surrounding view, and Content
 * decides what scrolls.
 */
import {
  BottomSheetBackdrop,
  type BottomSheetBackdropProps,
  type BottomSheetBackgroundProps,
  BottomSheetModal,
  BottomSheetScrollView,
  useBottomSheetInternal,
} from '@gorhom/bottom-sheet';
import { PortalHost } from '@gorhom/portal';
import { useTheme } from '@react-navigation/native';
import { BlurView } from 'expo-blur';
import {
  type ComponentProps,
  type ReactNode,
  useCallback,
  useEffect,
  useId,
  useMemo,
  useRef,
  useState,
} from 'react';
import {
  type HostInstance,
  type LayoutChangeEvent,
  type ScrollViewInstance,
  StyleSheet,
  View,
} from 'react-native';
import Animated, {
  useAnimatedReaction,
  useAnimatedRef,
  useAnimatedStyle,
  useSharedValue,
} from 'react-native-reanimated';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { scheduleOnRN } from 'react-native-worklets';
import { DEFAULT_SNAP_POINT } from '@/constants/mobile';
import { ViewType } from '@/constants/mobile_views';
import type { SnapPoint } from '@/core/core_elements/shared/sheets';
import type { ElementInstance } from '@/core/element_instance';
import {
  useBoxShadowStyle,
  useNonBottomPaddingStyle,
  useOpacityStyle,
  useSafeAreaStyle,
} from '@/native/style_hooks';
import { in_container } from '../containerHandling';
import { ElementWrapper } from '../elementWrapper';
import { handleColor } from '../handleColor';
import { useScreenDimensions, useScreenSafeAreaInsets } from '../hooks/screen';
import { useProperties } from '../hooks/watchers';
import type { NativeComponent } from '../nativeComponentRegistry';
import { PORTAL_ABOVE_ELEMENTS, PORTAL_BELOW_ELEMENTS } from '../portals';
import { KeyboardContext } from '../scopes/KeyboardContext';
import { usePlace } from '../scopes/place';
import { SheetContext } from '../scopes/SheetContext';
import { ScrollerContext, ScrollPositionProvider } from '../scrollPosition';
import { ElementBackground, useBackgroundData, useBackgroundStyle } from '../styles/backgrounds';
import { useBorderStyle } from '../styles/borders';
import { applyMargin, useContainerStyle, useSizingLayout } from '../styles/layoutHooks';
import { mapTransition } from '../styles/movements';
import { read, type Style } from '../styles/rules';
import { type TransitionData, useTransitionedStyle } from '../styles/transitions';
import { ListSizingContext } from './ListSizingContext';
import { get_sheet_points } from './sheet_points';
import { SheetPresence } from './sheet_presence';

/** What the library's handle takes of a sheet's height. */
const HANDLE_HEIGHT = 24;
/**
 * A constant, so the insets are the same object at each draw while the safe area is off.
 */
const none = { top: 0, right: 0, bottom: 0, left: 0 };

/** Slides up over everything when the element is shown. Its content is drawn while it is open. */
export const SheetElement: NativeComponent = ({ instance, children }) => {
  const sheet = useRef<BottomSheetModal>(null);
  const presence = usePresence(instance, sheet);
  // The library draws a modal's content at its provider, away from this place in the tree. What is
  // taken here wraps the content below.
  const from_place = usePlace();
  // Each placement of a reusable element has its own sheet with that id, and both may be open.
  const name = instance.element_id() + useId();

  const [show_safe_area] = useProperties(instance.root_instance(), ['show_safe_area']);
  const device = useScreenSafeAreaInsets();
  const insets = show_safe_area === true ? device : none;
  // A screen of 844 points with insets of 47 and 34 leaves 763. Without `show_safe_area` it is the
  // full 844.
  const height = useScreenDimensions().height - insets.top - insets.bottom;

  const [
    swipe_to_close,
    drag_handle,
    margin_top,
    margin_bottom,
    snap_points,
    default_snap_layout,
    default_snap_value,
  ] = useProperties(instance, [
    'swipe_to_close',
    'drag_handle',
    'margin_top',
    'margin_bottom',
    'snap_points',
    'default_snap_layout',
    'default_snap_value',
  ]);
  const theme = useTheme();
  const [content_height, measure] = useRestingHeight();
  // Content of 300 points with a handle and an inset of 34 makes 300 + 24 + 34 = 358. Until the
  // first measurement the content counts as 0.
  const fit = content_height + (drag_handle ? HANDLE_HEIGHT : 0) + insets.bottom;
  // The library gets the same array of points until one of the inputs changes, so an ordinary draw
  // doesn't make it work out its positions again.
  const points = useMemo(() => {
    const default_point: SnapPoint = {
      snap_id: 'default',
      snap_layout: default_snap_layout ?? DEFAULT_SNAP_POINT,
      snap_value: default_snap_value ?? 0,
    };
    // An entry can be null, and such points are dropped.
    const others = Object.values<SnapPoint | null>(snap_points ?? {}).filter((point) => !!point);
    // One such point is enough. The content then isn't stretched to the sheet, because otherwise
    // its measured height would be that of the sheet and it could never shrink to fit.
    const fits = [...others, default_point].some((point) => point.snap_layout === 'fit_content');
    return { ...get_sheet_points(others, default_point, { height, fit }), fits };
  }, [snap_points, default_snap_layout, default_snap_value, height, fit]);

  useEffect(() => {
    // Higher content can't be shown in full: with a fit of 900 and a highest point of 763 the
    // state says 763.
    instance.state('content_height', Math.min(fit, points.highest));
    instance.state('screen_height', height);
  }, [instance, fit, points, height]);

  // These are component types. New functions at each draw would be new types to React, which would
  // mount the backdrop and the background again every time.
  const { Backdrop, Background } = useMemo(() => surroundings_of(instance), [instance]);
  return (
    <BottomSheetModal
      ref={sheet}
      name={name}
      snapPoints={points.snapPoints}
      index={points.index}
      detached={margin_bottom > 0}
      bottomInset={margin_bottom ?? 0}
      topInset={(margin_top ?? 0) + insets.top}
      enableContentPanningGesture={swipe_to_close ?? true}
      enablePanDownToClose={swipe_to_close ?? true}
      enableDynamicSizing={false}
      // A sheet that is opened from another one leaves that open.
      stackBehavior="push"
      accessible={false}
      accessibilityRole={null}
      accessibilityLabel={null}
      keyboardBlurBehavior="restore"
      style={[
        useElementMarginStyle(instance),
        useBorderStyle(instance),
        useOpacityStyle(instance),
        styles.sheet,
      ]}
      backgroundComponent={Background}
      backdropComponent={Backdrop}
      handleComponent={drag_handle ? undefined : null}
      // The library's own is nearly black.
      handleIndicatorStyle={theme.dark ? { backgroundColor: theme.colors.text } : undefined}
      animatedPosition={usePosition(instance, height)}
      onChange={() => presence.has_settled()}
      onAnimate={(_, to) => {
        // The lowest point can stand for closing. The sheet is dismissed as soon as it heads
        // there, without coming to rest first.
        if (points.first_closes && to === 0) sheet.current?.dismiss();
      }}
      onDismiss={() => {
        // `has_closed` stands first so that the presence is told of the end even when the instance
        // is gone. Only an instance that still exists is hidden.
        if (presence.has_closed() && !instance.is_destroyed()) instance.do_hide();
      }}
    >
      {from_place(
        <SheetScopes name={name} insets={device}>
          <Content
            instance={instance}
            name={name}
            insets={insets}
            fits={points.fits}
            measure={measure}
          >
            {in_container(instance, children)}
          </Content>
        </SheetScopes>,
      )}
    </BottomSheetModal>
  );
};

/** Follows the messages that show and hide the element. */
function usePresence(
  instance: ElementInstance,
  sheet: { readonly current: BottomSheetModal | null },
): SheetPresence {
  // One presence lasts as long as the component. It gets a function and not the sheet, because the
  // ref is still empty at this time.
  const [presence] = useState(() => new SheetPresence(() => sheet.current));
  useEffect(() => {
    // The wish is cleared before it is carried out, so that it opens the sheet once and not again
    // when the effect runs anew.
    if (instance.show_on_mount) {
      instance.show_on_mount = false;
      presence.show();
    }
    const show = instance.on_message('show_sheet', () => presence.show());
    const hide = instance.on_message('hide_sheet', () => presence.hide());
    return () => {
      instance.off_message('show_sheet', show);
      instance.off_message('hide_sheet', hide);
      // What stands open does so again when its view is drawn anew.
      instance.show_on_mount = presence.leave();
    };
  }, [instance, presence]);
  return presence;
}

/**
 * How long a height has to stay unchanged before it is taken.
 */
const REST_MS = 50;
/**
 * Counted from the first change that hasn't been taken yet, so content that never rests still gets
 * its height through.
 */
const LONGEST_WAIT_MS = 200;

/** A height that is taken once it has rested, and now and then while it goes on changing. */
function useRestingHeight(): [height: number, measure: (height: number) => void] {
  const [height, take] = useState(0);
  const waiting = useRef<{ since: number; timer: ReturnType<typeof setTimeout> }>(undefined);
  // A timer that outlived the component would set the state of something that is gone.
  useEffect(() => () => clearTimeout(waiting.current?.timer), []);
  // Depends on nothing but a ref and a setter, so it stays the same function and the callbacks
  // built on it in Content do too.
  const measure = useCallback((next: number) => {
    const now = Date.now();
    // Carried over from the running wait; a new wait begins only after a height has been taken.
    const since = waiting.current?.since ?? now;
    clearTimeout(waiting.current?.timer);
    // With changes at 0, 40, 80, 120 and 160 ms the first four wait 50 ms each and are overtaken.
    // The last waits min(50, 0 + 200 - 160) = 40 ms and is taken at 200 ms. A change that comes
    // later than the limit waits 0 ms.
    const timer = setTimeout(
      () => {
        // Cleared first, so that the next change starts its own count.
        waiting.current = undefined;
        take(next);
      },
      Math.max(0, Math.min(REST_MS, since + LONGEST_WAIT_MS - now)),
    );
    waiting.current = { since, timer };
  }, []);
  return [height, measure];
}

/** The sheet's upper edge, whose moves the element's expressions can follow. */
function usePosition(instance: ElementInstance, height: number) {
  // Starts at the full height, where nothing of the sheet is seen.
  const position = useSharedValue(height);
  const tell = useCallback(
    (shown: number) => instance.state('snap_position', Math.max(0, shown)),
    [instance],
  );
  useAnimatedReaction(
    () => position.get(),
    (now, before) => {
      // `before` is null on the first run, when nothing has moved yet. This runs on the UI thread
      // and the instance lives on the JavaScript thread, hence the scheduling. With a height of
      // 763 and the edge at 463, 300 points are told; an edge below the screen would give a
      // negative number, which `tell` raises to 0.
      if (before !== null && now !== before) scheduleOnRN(tell, height - now);
    },
    [height, tell],
  );
  return position;
}

/** The others are the sheet's insets: a margin above would push its end below the screen. */
const sides = ['margin_left', 'margin_right'] as const;

export function getElementMarginStyle(instance: ElementInstance): Style {
  const style: Style = {};
  // Without a container layout the style stays empty. With one both sides are set, and a missing
  // margin counts as 0.
  if (instance.element.container_layout()) {
    applyMargin(Object.fromEntries(sides.map((side) => [side, read(instance, side) ?? 0])), style);
  }
  return style;
}

/**
 * Runs on the UI thread, so it may use only worklets and plain values. The transitions come in the
 * order of `sides`: turned round, the left margin would move like the right one.
 */
export function applyElementMarginTransitions(style: Style, [left, right]: TransitionData): Style {
  'worklet';
  return {
    ...style,
    marginLeft: mapTransition(style.marginLeft ?? 0, left),
    marginRight: mapTransition(style.marginRight ?? 0, right),
  };
}

const useElementMarginStyle = (instance: ElementInstance): Style =>
  useTransitionedStyle(
    instance,
    sides,
    getElementMarginStyle,
    sides,
    applyElementMarginTransitions,
  );

/** The library draws these itself, so they follow the element by themselves. */
const surroundings_of = (instance: ElementInstance) => ({
  Backdrop: (props: BottomSheetBackdropProps) => <Backdrop {...props} instance={instance} />,
  Background: ({ style, pointerEvents }: BottomSheetBackgroundProps) => (
    <Animated.View pointerEvents={pointerEvents} style={[style, useBackgroundStyle(instance)]} />
  ),
});

const BACKDROP_COLOR = 'rgba(0, 0, 0, 0.1)';

/** A touch beside the sheet closes it. */
function Backdrop({
  instance,
  style,
  ...props
}: BottomSheetBackdropProps & { instance: ElementInstance }) {
  const [modality, backdrop_color, backdrop_blur] = useProperties(instance, [
    'modality',
    'backdrop_color',
    'backdrop_blur',
  ]);
  // Without a backdrop nothing lies between a touch and the view behind the sheet. This stands
  // after the hook, which has to run at each draw.
  if (!modality) return null;
  // The faint default is used when handleColor yields no colour for the property.
  const backgroundColor = handleColor(backdrop_color) ?? BACKDROP_COLOR;
  return (
    <BottomSheetBackdrop
      {...props}
      // Of the colour, whose own alpha dims the view.
      opacity={100}
      disappearsOnIndex={-1}
      enableTouchThrough={false}
      style={[style, { backgroundColor }]}
    >
      {backdrop_blur > 0 && (
        <BlurView intensity={Number(backdrop_blur)} style={StyleSheet.absoluteFill} />
      )}
    </BottomSheetBackdrop>
  );
}

interface Insets {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

/** What differs in a sheet from the view that it belongs to. */
function SheetScopes({
  name,
  insets,
  children,
}: {
  name: string;
  insets: Insets;
  children: ReactNode;
}) {
  // Stays the same object as long as the name does, so readers of the context aren't drawn again
  // without need.
  const scope = useMemo(() => ({ hasSheetAncestor: true, sheetId: name }), [name]);
  // The sheet's own upper edge lies above its content, so nothing in there has to keep clear of
  // the top of the screen. These are the device's insets even when `show_safe_area` is off, unlike
  // those that Content gets.
  const covered = useMemo(() => ({ ...insets, top: 0 }), [insets]);
  return (
    <SheetContext value={scope}>
      <SafeAreaInsetsContext value={covered}>
        {/* The sheet itself makes way for the keyboard. */}
        <KeyboardContext value={undefined}>
          <ScrollPositionProvider scrollView={null}>{children}</ScrollPositionProvider>
        </KeyboardContext>
      </SafeAreaInsetsContext>
    </SheetContext>
  );
}

interface ContentProps {
  instance: ElementInstance;
  /** Ends the names of the hosts for what floats in the sheet. */
  name: string;
  /** What the content keeps clear of. */
  insets: Insets;
  /** Whether the sheet can stand as high as its content. */
  fits: boolean;
  /**
   * Takes a height in points, from the layout of the content or, for a list, from the size that
   * the list reports.
   */
  measure(height: number): void;
  children: ReactNode;
}

/**
 * These bring their own scrolling, so they aren't put into the library's scroll view.
 */
const list_views: string[] = [ViewType.VERTICAL_LIST, ViewType.SECTION_LIST];

function Content({ instance, name, insets, fits, measure, children }: ContentProps) {
  // A sheet without a view type scrolls.
  const view_type = instance.get_static_property('view_type') ?? ViewType.SCROLLABLE;
  const holds_list = list_views.includes(view_type);
  const content = useAnimatedRef<HostInstance>();
  const scrollView = useRef<ScrollViewInstance>(null);
  const scroller = useMemo(() => ({ view: scrollView, content }), [content]);
  const data = useBackgroundData(instance);
  // Used when there is no list: the laid out height of the content is then the height to fit.
  const measure_content = useCallback(
    (event: LayoutChangeEvent) => measure(event.nativeEvent.layout.height),
    [measure],
  );
  // The frame around a list is as high as the sheet allows, so its layout tells nothing of the
  // rows. The list reports the size of its content through this instead.
  const list_sizing = useMemo(
    () => ({ onContentSizeChange: (_width: number, height: number) => measure(height) }),
    [measure],
  );

  // Built once for both cases below: within the library's scroll view for a scrollable sheet, and
  // bare for a list or a fixed view.
  const elements = (
    <ElementWrapper instance={instance} viewRef={content}>
      <View style={holds_list ? styles.fills : styles.grows}>
        {data && <ElementBackground data={data} />}
        <Animated.View
          ref={content}
          style={[
            // A list is scrolled within what there is; higher than that it would draw all of its rows.
            holds_list ? styles.fills : { flexGrow: fits ? 0 : 1 },
            useNonBottomPaddingStyle(instance),
            useContainerStyle(instance),
            useBoxShadowStyle(instance),
            useSafeAreaStyle(instance, insets, bottom),
          ]}
          {...useSizingLayout(instance, content, holds_list ? undefined : measure_content)}
        >
          <ListSizingContext value={holds_list ? list_sizing : undefined}>
            {children}
          </ListSizingContext>
        </Animated.View>
      </View>
    </ElementWrapper>
  );
  // Later siblings are drawn over earlier ones, so the first host lies under the elements and the
  // last one over them.
  return (
    // The library lets the content reach below the edge of the screen, but not what is in here.
    <View style={styles.fills}>
      <FloatingHost name={`${PORTAL_BELOW_ELEMENTS}.${name}`} />
      {view_type === ViewType.SCROLLABLE ? (
        <BottomSheetScrollView
          ref={scrollView as never}
          contentInset={{ bottom: insets.bottom }}
          contentContainerStyle={styles.grows}
        >
          <ScrollerContext value={scroller}>{elements}</ScrollerContext>
        </BottomSheetScrollView>
      ) : (
        elements
      )}
      <FloatingHost name={`${PORTAL_ABOVE_ELEMENTS}.${name}`} />
    </View>
  );
}

/**
 * The one side on which the insets are applied to the content.
 */
const bottom = ['paddingBottom'] as const;

/** As large as what can be seen of the sheet: at a lower point the rest is below the screen. */
function FloatingHost({ name }: ComponentProps<typeof PortalHost>) {
  // Reads the library's own context, so this can be drawn only inside a sheet.
  const { animatedPosition, animatedDetentsState } = useBottomSheetInternal();
  const seen = useAnimatedStyle(() => {
    // Where the sheet's upper edge stands at its highest point; 0 until the library knows it.
    const highest = animatedDetentsState.get().highestDetentPosition ?? 0;
    // With the highest edge at 100 and the present one at 400, the lowest 300 points are off the
    // screen and the host ends above them. At the highest point it is 0, and a sheet pulled beyond
    // that doesn't make it negative.
    return { bottom: Math.max(0, animatedPosition.get() - highest) };
  });
  return (
    // A browser doesn't know this value in the style of an animated view.
    <Animated.View pointerEvents="box-none" style={[StyleSheet.absoluteFill, seen]}>
      <PortalHost name={name} />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  sheet: { overflow: 'hidden' },
  fills: { flex: 1 },
  grows: { flexGrow: 1 },
});
