/*
 * Draws the body of a view, in a scroll view or in a fixed frame depending on the static
 * `view_type`. PageElement sets up the keyboard's scope, PageFrame puts the portal hosts around
 * the body, and ScrollingBody or FixedBody reads styles and safe area. How much the keyboard
 * covers arrives as a shared value; small components that draw nothing but a MovedView turn it
 * into margins and paddings. Each call of useRest gives a pair for this: one half goes into the
 * style of the view that moves, the other to its MovedView.
 */
import { PortalHost } from '@gorhom/portal';
import { useRoute, useScrollToTop } from '@react-navigation/native';
import { type ReactNode, useEffect, useMemo, useRef } from 'react';
import {
  type HostInstance,
  type LayoutChangeEvent,
  Platform,
  ScrollView,
  type ScrollViewInstance,
  View,
  type ViewStyle,
} from 'react-native';
import Animated, { type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { ViewType } from '@/constants/mobile_views';
import { getAppBar } from '@/core/core_elements/shared/app_bar_utils';
import type { ElementInstance } from '@/core/element_instance';
import {
  opacity_style,
  padding_style,
  shadow_style,
  useBoxShadowStyle,
  useOpacityStyle,
  usePaddingStyle,
} from '@/native/style_hooks';
import type { NativeComponent } from '../nativeComponentRegistry';
import { PORTAL_ABOVE_ELEMENTS, PORTAL_BELOW_ELEMENTS } from '../portals';
import { KeyboardContext } from '../scopes/KeyboardContext';
import { ScrollerContext, ScrollPositionProvider, type ScrollViewRef } from '../scrollPosition';
import {
  background_style,
  ElementBackground,
  layer_of,
  useBackgroundData,
  useBackgroundStyle,
} from '../styles/backgrounds';
import {
  getContainerStyle,
  useContainerStyle,
  useSizingLayout,
  type ViewRef,
} from '../styles/layoutHooks';
import { MovedView } from '../styles/moved_view';
import { type Rests, useRest } from '../styles/rest';
import { useHeaderHeightCustom, usePageSafeArea } from '../styles/safeAreaHandling';
import { is_animated } from '../styles/transitions';
import { useFieldInSight } from './field_in_sight';
import { usePageKeyboard } from './page_keyboard';

interface PageProps {
  instance: ElementInstance;
  children?: ReactNode;
}

/** In a view that makes way for the keyboard. */
interface Room {
  /** How much of the view the keyboard covers now, in points. Nothing until the view follows it. */
  covered?: SharedValue<number>;
  /**
   * Becomes the minimum height of the scrolled content. A fixed body ignores it, and
   * `measure_content` too.
   */
  least_height?: number;
  measure_content?: (event: LayoutChangeEvent) => void;
}

type BodyProps = PageProps & Room;

export const PageElement: NativeComponent = (props) => {
  // `scope` reaches the elements through the context and `follower` is drawn beside the page. What
  // is left over is the Room that the body takes as props.
  const { scope, follower, ...room } = usePageKeyboard();
  return (
    <KeyboardContext value={scope}>
      <PageFrame {...props} {...room} />
      {follower}
    </KeyboardContext>
  );
};

PageElement.looks = [
  getContainerStyle,
  layer_of,
  ...[background_style, opacity_style, padding_style, shadow_style].map(({ get }) => get),
];

/** The body of a view, between two hosts for what floats under and over its elements. */
function PageFrame(props: BodyProps) {
  // React Navigation gives each route a key of its own, so two open pages have hosts with
  // different names and what floats lands in the page it belongs to.
  const { key } = useRoute();
  const scrollView = useRef<ScrollViewInstance>(null);
  // Decides on the body and on what the provider gets: with a fixed body that is null instead of a
  // ref that would never be filled.
  const scrolls = props.instance.get_static_property('view_type') === ViewType.SCROLLABLE;
  return (
    <ScrollPositionProvider scrollView={scrolls ? scrollView : null}>
      <PortalHost name={PORTAL_BELOW_ELEMENTS + key} />
      {scrolls ? <ScrollingBody {...props} scrollView={scrollView} /> : <FixedBody {...props} />}
      <PortalHost name={PORTAL_ABOVE_ELEMENTS + key} />
    </ScrollPositionProvider>
  );
}

const fills = { flex: 1 } as const;
/**
 * `fills` would hold the content to the height of the scroll view. This stretches short content to
 * that height and lets long content go beyond it.
 */
const grows = { flexGrow: 1 } as const;
/** In a browser what may be seen beyond a scroll view doesn't scroll. */
const overflow = Platform.OS === 'web' ? undefined : ({ overflow: 'visible' } as const);

/**
 * Three views lie in each other: the scroller, `bars` with the padding at the bottom, and
 * `content` with the element's own styles. The background layer is a child of the scroller, so it
 * moves along with the content.
 */
function ScrollingBody({
  instance,
  covered,
  scrollView,
  least_height,
  measure_content,
  children,
}: BodyProps & { scrollView: ScrollViewRef }) {
  // The bottom is kept apart from the other sides: it goes on the view `bars`, where it can shrink
  // while the keyboard covers that space.
  const { adjustmentBehavior, paddingBottom = 0, ...safe_area } = usePageSafeArea(instance);
  const { paddingTop, paddingLeft, paddingRight } = safe_area;
  const data = useBackgroundData(instance);
  const content = useRef<HostInstance>(null);
  const bars = useRef<HostInstance>(null);
  // The context value stays the same object between draws, so its readers aren't drawn again each
  // time the page is.
  const scroller = useMemo(() => ({ view: scrollView, content }), [scrollView]);
  // These styles belong to the scroll view itself and stand still; those in `inner` are scrolled
  // with the content.
  const outer = [overflow, useBackgroundStyle(instance), useOpacityStyle(instance)];
  const inner = [
    useContainerStyle(instance),
    usePaddingStyle(instance),
    useBoxShadowStyle(instance),
    grows,
  ];
  // Two views are moved independently: the scroll view by a margin and `bars` by a padding, so
  // each has its own pair.
  const [above_keyboard, scroller_rests] = useRest();
  const [above_bars, bars_rest] = useRest();
  // Lets a press on the tab that is already active bring this view back to its top.
  useScrollToTop(scrollView);
  useScrollToElement(instance, scrollView, content);

  // An animated style needs the animated kind of the view. The choice must not change between
  // draws, since React would mount everything below anew and the state in there would be lost.
  const Scroller = is_animated(outer) ? Animated.ScrollView : ScrollView;
  const Content = view_for(inner);
  return (
    <>
      <Scroller
        ref={scrollView}
        onLayout={useFieldInSight(scrollView, content, paddingTop)}
        // Who follows how far it is scrolled hears of each step.
        scrollEventThrottle={1}
        contentInsetAdjustmentBehavior={adjustmentBehavior}
        maximumZoomScale={instance.get_static_property('zoom_disabled') ? 1 : 5}
        style={[outer, above_keyboard]}
        contentContainerStyle={[
          grows,
          { paddingTop, paddingLeft, paddingRight, minHeight: least_height },
        ]}
      >
        {data && <ElementBackground data={data} />}
        <View ref={bars} collapsable={false} style={[grows, { paddingBottom }, above_bars]}>
          <Content
            ref={content}
            collapsable={false}
            style={inner}
            {...useSizingLayout(instance, content, measure_content)}
          >
            <ScrollerContext value={scroller}>{children}</ScrollerContext>
          </Content>
        </View>
      </Scroller>
      {covered && (
        <ScrollsAboveKeyboard
          covered={covered}
          paddingBottom={paddingBottom}
          view={scrollView}
          rests={scroller_rests}
          bars={bars}
          bars_rest={bars_rest}
        />
      )}
    </>
  );
}

/** Whether a style is animated stays as it is. */
const view_for = (style: unknown) => (is_animated(style) ? Animated.View : View);

interface AboveKeyboard {
  covered: SharedValue<number>;
  /** What the bars cover, in points. */
  paddingBottom: number;
  /**
   * The scroll view in a scrolling page, the frame in a fixed one.
   */
  view: ViewRef;
  /**
   * Comes from the same call of useRest as the style that `view` carries.
   */
  rests: Rests;
}

/** The content ends above the bars, and the scroll view above the keyboard. */
function ScrollsAboveKeyboard({
  covered,
  paddingBottom,
  view,
  rests,
  bars,
  bars_rest,
}: AboveKeyboard & { bars: ViewRef; bars_rest: Rests }) {
  // With bars of 34 points and 0, 20 and 300 points covered, this margin is 0, 20 and 300, and the
  // padding below is 34, 14 and 0. Together they make 34, 34 and 300: the keyboard takes over the
  // space of the bars instead of adding to it.
  const above_keyboard = useAnimatedStyle(() => ({ marginBottom: covered.get() }));
  const above_bars = useAnimatedStyle(() => ({
    paddingBottom: Math.max(paddingBottom - covered.get(), 0),
  }));
  return (
    <>
      <MovedView view={view} style={above_keyboard} rests={rests} />
      <MovedView view={bars} style={above_bars} rests={bars_rest} />
    </>
  );
}

function EndsAboveKeyboard({ covered, paddingBottom, view, rests }: AboveKeyboard) {
  // One padding serves both here, so the larger wins: 34 points of bars and 300 of keyboard give
  // 300, not 334.
  const style = useAnimatedStyle(() => ({ paddingBottom: Math.max(paddingBottom, covered.get()) }));
  return <MovedView view={view} style={style} rests={rests} />;
}

function FixedBody({ instance, covered, children }: BodyProps) {
  const { paddingTop, paddingLeft, paddingRight, paddingBottom = 0 } = usePageSafeArea(instance);
  const data = useBackgroundData(instance);
  const frame = useRef<HostInstance>(null);
  const content = useRef<HostInstance>(null);
  // The safe area is a padding of the outer view and the element's own padding one of the inner
  // view, so the two add up and neither replaces the other.
  const outer = [
    { overflow: 'visible' },
    useBackgroundStyle(instance),
    fills,
    { paddingTop, paddingLeft, paddingRight, paddingBottom },
  ] as ViewStyle[];
  const inner = [useContainerStyle(instance), usePaddingStyle(instance), fills];
  const [above_keyboard, rests] = useRest();
  const Frame = view_for(outer);
  const Content = view_for(inner);
  return (
    <>
      <Frame ref={frame} collapsable={false} style={[outer, above_keyboard]}>
        {data && <ElementBackground data={data} />}
        <Content
          ref={content}
          collapsable={false}
          style={inner}
          {...useSizingLayout(instance, content)}
        >
          {children}
        </Content>
      </Frame>
      {covered && (
        <EndsAboveKeyboard
          covered={covered}
          paddingBottom={paddingBottom}
          view={frame}
          rests={rests}
        />
      )}
    </>
  );
}

/** Elements tell where they stand on the screen; the scroll view counts from the top of its content. */
function useScrollToElement(
  instance: ElementInstance,
  scrollView: ScrollViewRef,
  content: ViewRef,
): void {
  // Read whether or not it is needed, because a hook has to run at each draw.
  const header_height = useHeaderHeightCustom();
  // There the content reaches under the header.
  const covered = Platform.OS === 'ios' && getAppBar(instance.element) ? header_height : 0;
  // The listener holds `covered`, so it is replaced when that changes. Without the removal the
  // former one would go on scrolling to its own place.
  useEffect(() => {
    // `top` is where the content stands on the screen now, so it is measured anew for each
    // message. With the content scrolled to -300, an element at 250 and no offset, the target is
    // 250 + 300 = 550; under a header of 90 points it is 460. Without a mounted view nothing
    // happens.
    const scroll = instance.on_message('scroll_to_element', (element_top: number, offset: number) =>
      content.current?.measure((_x, _y, _width, _height, _left, top) =>
        scrollView.current?.scrollTo({ y: element_top + offset - top - covered, animated: true }),
      ),
    );
    return () => instance.off_message('scroll_to_element', scroll);
  }, [instance, scrollView, content, covered]);
}
