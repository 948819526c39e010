import { PortalHost } from '@gorhom/portal';
import { useRoute, useScrollToTop } from '@react-navigation/native';
import { type ReactNode, useEffect } from 'react';
import { type HostInstance, type LayoutChangeEvent, Platform, type ScrollView } from 'react-native';
import Animated, {
  type AnimatedRef,
  type SharedValue,
  useAnimatedRef,
  useAnimatedStyle,
} from 'react-native-reanimated';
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
import { ScrollPositionProvider, type ScrollViewRef } from '../scrollPosition';
import {
  background_style,
  ElementBackground,
  layer_of,
  useBackgroundData,
  useBackgroundStyle,
} from '../styles/backgrounds';
import { getContainerStyle, useContainerStyle, useSizingLayout } from '../styles/layoutHooks';
import { useHeaderHeightCustom, usePageSafeArea } from '../styles/safeAreaHandling';
import { useFieldInSight } from './field_in_sight';
import { usePageKeyboard } from './page_keyboard';

interface BodyProps {
  instance: ElementInstance;
  /** How much of the view the keyboard covers now, in points. */
  keyboardAdjustment: SharedValue<number>;
  children: ReactNode;
}

interface ScrollingProps extends BodyProps {
  scrollView: ScrollViewRef;
  least_height: number | undefined;
  measure_content: ((event: LayoutChangeEvent) => void) | undefined;
}

/** The body of a view, between two hosts for what floats under and over its elements. */
export const PageElement: NativeComponent = ({ instance, children }) => {
  const { key } = useRoute();
  const { scope, ...room } = usePageKeyboard();
  const { keyboardAdjustment } = scope;
  const scrollView = useAnimatedRef<ScrollView>();
  const scrolls = instance.get_static_property('view_type') === ViewType.SCROLLABLE;
  return (
    <KeyboardContext value={scope}>
      <ScrollPositionProvider scrollView={scrolls ? scrollView : null}>
        <PortalHost name={PORTAL_BELOW_ELEMENTS + key} />
        {scrolls ? (
          <ScrollingBody {...{ instance, keyboardAdjustment, scrollView }} {...room}>
            {children}
          </ScrollingBody>
        ) : (
          <FixedBody {...{ instance, keyboardAdjustment }}>{children}</FixedBody>
        )}
        <PortalHost name={PORTAL_ABOVE_ELEMENTS + key} />
      </ScrollPositionProvider>
    </KeyboardContext>
  );
};

PageElement.looks = [
  getContainerStyle,
  layer_of,
  ...[background_style, opacity_style, padding_style, shadow_style].map(({ get }) => get),
];

const fills = { flex: 1 } as const;
const grows = { flexGrow: 1 } as const;
/** In a browser what may be seen beyond a scroll view doesn't scroll. */
const overflow = Platform.OS === 'web' ? undefined : ({ overflow: 'visible' } as const);

function ScrollingBody({
  instance,
  keyboardAdjustment,
  scrollView,
  least_height,
  measure_content,
  children,
}: ScrollingProps) {
  const { adjustmentBehavior, paddingBottom = 0, ...safe_area } = usePageSafeArea(instance);
  const { paddingTop, paddingLeft, paddingRight } = safe_area;
  const data = useBackgroundData(instance);
  const content = useAnimatedRef<HostInstance>();
  const above_keyboard = useAnimatedStyle(() => ({ marginBottom: keyboardAdjustment.get() }));
  const above_bars = useAnimatedStyle(() => ({
    paddingBottom: Math.max(paddingBottom - keyboardAdjustment.get(), 0),
  }));
  useScrollToTop(scrollView);
  useScrollToElement(instance, scrollView, content);

  return (
    <Animated.ScrollView
      ref={scrollView}
      onLayout={useFieldInSight(scrollView, content)}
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
          {children}
        </Animated.View>
      </Animated.View>
    </Animated.ScrollView>
  );
}

function FixedBody({ instance, keyboardAdjustment, children }: BodyProps) {
  const { paddingTop, paddingLeft, paddingRight, paddingBottom = 0 } = usePageSafeArea(instance);
  const data = useBackgroundData(instance);
  const content = useAnimatedRef<HostInstance>();
  const above_keyboard = useAnimatedStyle(() => ({
    paddingBottom: Math.max(paddingBottom, keyboardAdjustment.get()),
  }));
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
  content: AnimatedRef<HostInstance>,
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
