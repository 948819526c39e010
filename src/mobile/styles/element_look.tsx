import { type ReactNode, useRef } from 'react';
import {
  type HostInstance,
  Platform,
  Text,
  type TextProps,
  View,
  type ViewProps,
} from 'react-native';
import Animated from 'react-native-reanimated';
import type { ElementInstance } from '@/core/element_instance';
import { Lib } from '@/lib';
import { BareView } from '@/platform/bare_view';
import { awaited_of, remembers } from '../element_notes';
import { ElementWrapper, type GestureProps } from '../elementWrapper';
import { type Look, useLook } from '../hooks/look';
import { has_read, read_part } from '../hooks/parts';
import {
  type BackgroundLayer,
  background_style,
  ElementBackground,
  get_background_layer,
} from './backgrounds';
import { sizing_of, useMeasuring, type ViewRef } from './layoutHooks';
import type { Style, StyleRule } from './rules';
import { Mover, useStanding } from './standing';
import { find_transitions, is_animated, type MovingStyle, moving_style } from './transitions';

/** How an element's view looks: all its styles as one, and what is drawn behind its content. */
export interface ElementLook {
  /** What is set at once. */
  style: Style;
  moving: MovingStyle[] | undefined;
  background: BackgroundLayer | undefined;
  /** Whether it never changes. */
  is_fixed: boolean;
  /** The style of each rule, for as long as its next one loads. */
  parts: (Style | undefined)[];
}

/**
 * The look that these styles make, later ones over earlier ones. To be called by a component's
 * module, once. A part that still loads leaves the others as they are.
 */
export function element_look(...rules: StyleRule[]): Look<ElementLook> {
  const has_background = rules.includes(background_style);
  return (instance, last) => {
    const background = has_background
      ? read_part(() => get_background_layer(instance), last?.background)
      : undefined;
    const parts = rules.map((rule, at) => read_part(() => rule.get(instance), last?.parts[at]));
    const is_fixed = !has_read();
    const look: ElementLook = { style: {}, moving: undefined, background, is_fixed, parts };
    rules.forEach(({ moves }, at) => {
      const style = parts[at];
      const transitions = !is_fixed && moves && find_transitions(instance, moves);
      if (transitions) {
        look.moving ??= [];
        look.moving.push(moving_style(style, transitions, moves));
      } else Object.assign(look.style, style);
    });
    if (is_fixed) look.style = without_needless(look.style);
    return look;
  };
}

/** What every view is without being told. Each style that it is told takes a fiftieth of the time in which it opens. */
const unsaid: Style = {
  alignContent: 'flex-start',
  backgroundColor: 'transparent',
  borderRadius: 0,
  borderWidth: 0,
  flexDirection: 'column',
  flexShrink: 0,
  flexWrap: 'nowrap',
  height: 'auto',
  justifyContent: 'flex-start',
  opacity: 1,
  paddingBottom: 0,
  paddingLeft: 0,
  paddingRight: 0,
  paddingTop: 0,
  width: 'auto',
};

const without_needless = (style: Style): Style =>
  Object.fromEntries(
    Object.entries(style).filter(
      ([name, value]) => value !== undefined && value !== unsaid[name as keyof Style],
    ),
  );

/** What the view has been moved to, over all other styles. */
interface AtRest {
  at_rest?: Style;
}
type Given = ViewProps & GestureProps & AtRest;

interface Props extends Given {
  instance: ElementInstance;
  /** Made by `element_look`. */
  look: Look<ElementLook>;
}

/** The view of an element, which feels the finger and tells its size to those who ask for it. */
export function ElementView({ instance, look, ...given }: Props) {
  const found = useLook(instance, look);
  return with_size(instance, draw_view(instance, found, given));
}

/** For a component that draws such a view by itself. */
export const with_size = (instance: ElementInstance, view: ReactNode): ReactNode => (
  <>
    {view}
    {instance.is_asked('run_on_layout') && <Measuring instance={instance} />}
  </>
);

/** The same view without a hook. It is called, not drawn: a screen may hold a thousand of these. */
export function draw_view(
  instance: ElementInstance,
  look: ElementLook | undefined,
  given: Given,
  key?: string,
): ReactNode {
  if (is_plain(look) && only_holds(instance, given)) {
    return (
      <BareView key={key} style={look.style}>
        {given.children}
      </BareView>
    );
  }
  const { gestureCallback, gestureType, style: own, at_rest, children, ...props } = given;
  const viewRef = view_ref(instance);
  const style = at_rest ? [own, at_rest] : own;
  const all = { ...props, ref: viewRef, children: with_background(instance, look, children) };
  if (!is_plain(look)) all.collapsable = false;
  if (props.role === 'button') Object.assign(all, keeps_finger);
  Object.assign(all, sizing_of(instance, viewRef, props.onLayout));
  // What is read out may have names that only the component around the view knows.
  const PlainView = is_animated(style) ? Animated.View : 'accessible' in props ? View : BareView;
  const view = look?.moving ? (
    <MovingView
      key={key}
      {...all}
      instance={instance}
      moving={look.moving}
      at_rest={at_rest}
      style={[look.style, own]}
    />
  ) : (
    <PlainView key={key} {...all} style={style ? [look?.style, style] : look?.style} />
  );
  return ElementWrapper({
    instance,
    viewRef,
    gestureCallback,
    gestureType,
    children: view,
    at: key,
  });
}

/**
 * A phone may dissolve such a view while it only holds others, which then stand among all that is around it.
 * There a layer behind the content would lie behind those, too, and a field would lose its focus whenever
 * another look puts it in its view or out of it.
 */
const is_plain = (look: ElementLook | undefined): look is ElementLook & { background: undefined } =>
  !!look?.is_fixed && !look.background;

/**
 * Of most views nobody wants more than what they hold. Who later asks for the size of one, or to scroll there,
 * has it drawn anew, with all that belongs to that.
 */
function only_holds({ asked, element }: ElementInstance, given: Given): boolean {
  const { taps, presses } = awaited_of(element);
  const is_awaited = asked || taps || presses || remembers(element) || Lib()?.workflow.debugger;
  return !is_awaited && Object.keys(given).every((name) => name === 'children');
}

/** What a view holds keeps its place when it gets a background, or loses it. */
function with_background(
  instance: ElementInstance,
  look: ElementLook | undefined,
  children: ReactNode,
): ReactNode {
  if (is_plain(look)) return children;
  return (
    <>
      {look?.background && <ElementBackground data={{ ...look.background, instance }} />}
      {children}
    </>
  );
}

export const view_ref = (instance: ElementInstance): ViewRef => {
  instance.reactAnimatedRef ??= { current: null };
  return instance.reactAnimatedRef;
};

/** In a browser the gestures of a button lose a finger that slides off it, unless it is held. */
const keeps_finger: ViewProps | false = Platform.OS === 'web' && {
  onPointerDown({ target, nativeEvent: { pointerId } }) {
    const touched = target as unknown as HTMLElement;
    if (!touched.closest('input, textarea, select')) touched.setPointerCapture(pointerId);
  },
};

export function Measuring({ instance }: { instance: ElementInstance }) {
  useMeasuring(instance, view_ref(instance), true);
  return null;
}

interface MovingProps {
  instance: ElementInstance;
  moving: MovingStyle[];
}

function MovingView({
  instance,
  moving,
  at_rest,
  style,
  ...props
}: ViewProps & MovingProps & AtRest) {
  const { still, way } = useStanding(instance, moving);
  const AsStyled = is_animated(style) ? Animated.View : View;
  return (
    <>
      <AsStyled {...props} style={[style, still, at_rest]} />
      {way && <Mover way={way} view={view_ref(instance)} />}
    </>
  );
}

export type PlainText = Pick<TextProps, 'testID' | 'numberOfLines' | 'style' | 'children'>;

/** Text in the element's own look. Uses no hook, and may be called. */
export function draw_text(
  instance: ElementInstance,
  look: ElementLook | undefined,
  { style, ...props }: PlainText,
): ReactNode {
  if (look?.moving) {
    const { moving } = look;
    return (
      <MovingText {...props} instance={instance} moving={moving} style={[look.style, style]} />
    );
  }
  return <Text {...props} style={[look?.style, style]} />;
}

function MovingText({ instance, moving, style, ...props }: TextProps & MovingProps) {
  const text = useRef<HostInstance>(null);
  const { still, way } = useStanding(instance, moving);
  return (
    <>
      <Text {...props} ref={text} style={[style, still]} />
      {way && <Mover way={way} view={text} />}
    </>
  );
}
