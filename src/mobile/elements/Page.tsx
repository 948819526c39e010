import { PortalHost } from '@gorhom/portal';
import { useRoute, useScrollToTop } from '@react-navigation/native';
import { type ReactNode, useEffect, useMemo, useRef } from 'react';
import {
  type HostInstance,
  type LayoutChangeEvent,
  Platform,
  type ScrollViewInstance,
  type ViewStyle,
} from 'react-native';
import Animated, { type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { ViewType } from '@/constants/mobile_views';
import { getAppBar } from '@/core/core_elements/shared/app_bar_utils';
import type { ElementInstance } from '@/core/element_instance';
import { KeyboardContext } from '@/native/keyboard';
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
import { useHeaderHeightCustom, usePageSafeArea } from '../styles/safeAreaHandling';
import { useFieldInSight } from './field_in_sight';
import { usePageKeyboard } from './page_keyboard';
import { is_typed_in } from './typed_in';

interface PageProps {
  instance: ElementInstance;
  children?: ReactNode;
}

/** In a view that makes way for the keyboard. */
interface Room {
  /** How much of the view the keyboard covers now, in points. */
  covered?: SharedValue<number>;
  least_height?: number;
  measure_content?: (event: LayoutChangeEvent) => void;
}

type BodyProps = PageProps & Room;

/** To follow the keyboard takes as long as some dozen elements, and most views have no use for it. */
export const PageElement: NativeComponent = (props) =>
  is_typed_in(props.instance.element) ? <TypedPage {...props} /> : <PageFrame {...props} />;

PageElement.looks = [
  getContainerStyle,
  layer_of,
  ...[background_style, opacity_style, padding_style, shadow_style].map(({ get }) => get),
];

function TypedPage(props: PageProps) {
  const { scope, ...room } = usePageKeyboard();
  return (
    <KeyboardContext value={scope}>
      <PageFrame {...props} {...room} covered={scope.keyboardAdjustment} />
    </KeyboardContext>
  );
}

/** The body of a view, between two hosts for what floats under and over its elements. */
function PageFrame(props: BodyProps) {
  const { key } = useRoute();
  const scrollView = useRef<ScrollViewInstance>(null);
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
const grows = { flexGrow: 1 } as const;
/** In a browser what may be seen beyond a scroll view doesn't scroll. */
const overflow = Platform.OS === 'web' ? undefined : ({ overflow: 'visible' } as const);

function ScrollingBody({
  instance,
  covered,
  scrollView,
  least_height,
  measure_content,
  children,
}: BodyProps & { scrollView: ScrollViewRef }) {
  const { adjustmentBehavior, paddingBottom = 0, ...safe_area } = usePageSafeArea(instance);
  const { paddingTop, paddingLeft, paddingRight } = safe_area;
  const data = useBackgroundData(instance);
  const content = useRef<HostInstance>(null);
  const scroller = useMemo(() => ({ view: scrollView, content }), [scrollView]);
  const use_styles = covered ? useScrollingStyles : () => [undefined, { paddingBottom }];
  const [above_keyboard, above_bars] = use_styles(paddingBottom, covered);
  useScrollToTop(scrollView);
  useScrollToElement(instance, scrollView, content);

  return (
    <Animated.ScrollView
      ref={scrollView}
      onLayout={useFieldInSight(scrollView, content, paddingTop)}
      contentInsetAdjustmentBehavior={adjustmentBehavior}
      maximumZoomScale={instance.get_static_property('zoom_disabled') ? 1 : 5}
      style={[overflow, useBackgroundStyle(instance), useOpacityStyle(instance), above_keyboard]}
      contentContainerStyle={[
        grows,
        { paddingTop, paddingLeft, paddingRight, minHeight: least_height },
      ]}
    >
      {data && <ElementBackground data={data} />}
      <Animated.View style={[grows, above_bars]}>
        <Animated.View
          ref={content}
          style={[
            useContainerStyle(instance),
            usePaddingStyle(instance),
            useBoxShadowStyle(instance),
            grows,
          ]}
          {...useSizingLayout(instance, content, measure_content)}
        >
          <ScrollerContext value={scroller}>{children}</ScrollerContext>
        </Animated.View>
      </Animated.View>
    </Animated.ScrollView>
  );
}

/** Of the view and of its content. */
type UseStyles = (
  paddingBottom: number,
  covered: SharedValue<number> | undefined,
) => readonly [ViewStyle | undefined, ViewStyle | undefined];

/** The content ends above the bars, and the scroll view above the keyboard. */
const useScrollingStyles: UseStyles = (paddingBottom, covered) => [
  useAnimatedStyle(() => ({ marginBottom: covered?.get() })) as ViewStyle,
  useAnimatedStyle(() => ({
    paddingBottom: Math.max(paddingBottom - (covered?.get() ?? 0), 0),
  })) as ViewStyle,
];

const useFixedStyles: UseStyles = (paddingBottom, covered) => [
  useAnimatedStyle(() => ({
    paddingBottom: Math.max(paddingBottom, covered?.get() ?? 0),
  })) as ViewStyle,
  undefined,
];

function FixedBody({ instance, covered, children }: BodyProps) {
  const { paddingTop, paddingLeft, paddingRight, paddingBottom = 0 } = usePageSafeArea(instance);
  const data = useBackgroundData(instance);
  const content = useRef<HostInstance>(null);
  const use_styles = covered ? useFixedStyles : () => [{ paddingBottom }];
  const [above_keyboard] = use_styles(paddingBottom, covered);
  return (
    <Animated.View
      style={[
        { overflow: 'visible' },
        useBackgroundStyle(instance),
        fills,
        { paddingTop, paddingLeft, paddingRight },
        above_keyboard,
      ]}
    >
      {data && <ElementBackground data={data} />}
      <Animated.View
        ref={content}
        style={[useContainerStyle(instance), usePaddingStyle(instance), fills]}
        {...useSizingLayout(instance, content)}
      >
        {children}
      </Animated.View>
    </Animated.View>
  );
}

/** Elements tell where they stand on the screen; the scroll view counts from the top of its content. */
function useScrollToElement(
  instance: ElementInstance,
  scrollView: ScrollViewRef,
  content: ViewRef,
): void {
  const header_height = useHeaderHeightCustom();
  // There the content reaches under the header.
  const covered = Platform.OS === 'ios' && getAppBar(instance.element) ? header_height : 0;
  useEffect(() => {
    const scroll = instance.on_message('scroll_to_element', (element_top: number, offset: number) =>
      content.current?.measure((_x, _y, _width, _height, _left, top) =>
        scrollView.current?.scrollTo({ y: element_top + offset - top - covered, animated: true }),
      ),
    );
    return () => instance.off_message('scroll_to_element', scroll);
  }, [instance, scrollView, content, covered]);
}
