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
    const may_change = has_read();
    const look: ElementLook = { style: {}, moving: undefined, background, parts };
    rules.forEach(({ moves }, at) => {
      const style = parts[at];
      const transitions = may_change && moves && find_transitions(instance, moves);
      if (transitions) {
        look.moving ??= [];
        look.moving.push(moving_style(style, transitions, moves));
      } else Object.assign(look.style, style);
    });
    return look;
  };
}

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
  { gestureCallback, gestureType, style: own, at_rest, children, ...props }: Given,
  key?: string,
): ReactNode {
  const viewRef = view_ref(instance);
  const style = at_rest ? [own, at_rest] : own;
  const given = { ...props, ref: viewRef, children: with_background(instance, look, children) };
  if (props.role === 'button') Object.assign(given, keeps_finger);
  Object.assign(given, sizing_of(instance, viewRef, props.onLayout));
  const PlainView = is_animated(style) ? Animated.View : View;
  const view = look?.moving ? (
    <MovingView
      key={key}
      {...given}
      instance={instance}
      moving={look.moving}
      at_rest={at_rest}
      style={[look.style, own]}
    />
  ) : (
    <PlainView key={key} {...given} style={style ? [look?.style, style] : look?.style} />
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

/** What a view holds keeps its place when it gets a background, or loses it. */
function with_background(
  instance: ElementInstance,
  look: ElementLook | undefined,
  children: ReactNode,
): ReactNode {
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
      <AsStyled {...props} collapsable={false} style={[style, still, at_rest]} />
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
