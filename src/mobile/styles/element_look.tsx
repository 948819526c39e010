import { type ReactNode, useRef } from 'react';
import {
  type HostInstance,
  Platform,
  StyleSheet,
  Text,
  type TextProps,
  View,
  type ViewProps,
} from 'react-native';
import Animated from 'react-native-reanimated';
import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { Lib } from '@/lib';
import { BareText, BareView, below_text_style, said_of_texts } from '@/platform/bare_views';
import { awaited_of } from '../element_notes';
import { ElementWrapper, type GestureProps } from '../elementWrapper';
import { holder_of, type Look, useLook } from '../hooks/look';
import { has_read, last_read, read_before, read_part } from '../hooks/parts';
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
  is_fixed?: true;
  /** The style of each rule, for as long as its next one loads. */
  parts: (Style | undefined)[];
}

/**
 * The look that these styles make, later ones over earlier ones. To be called by a component's
 * module, once. A part that still loads leaves the others as they are.
 */
export function element_look(...rules: StyleRule[]): Look<ElementLook> {
  const has_background = rules.includes(background_style);
  const fixed_parts = new WeakMap<GenericElement, FixedParts>();
  const compute: Look<ElementLook> = (instance, last) => {
    let refusal: unknown;
    const read = <T,>(fn: () => T, otherwise: T | undefined): T | undefined => {
      try {
        return read_part(fn, otherwise);
      } catch (refused) {
        refusal = refused;
        return undefined;
      }
    };
    const background = has_background
      ? read(() => get_background_layer(instance), last?.background)
      : undefined;
    const parent = holder_of(instance);
    const element = instance.element.stored_node;
    const kept = fixed_parts.get(element);
    const known = kept && kept.parent === parent ? kept.parts : undefined;
    const fixed = known ?? [];
    const parts = rules.map((rule, at) => {
      if (fixed[at]) return fixed[at];
      const before = known ? undefined : read_before();
      const part = read(() => rule.get(instance), last?.parts[at]);
      if (!known && before === last_read()) fixed[at] = part;
      return part;
    });
    const may_change = !!refusal || has_read();
    if (may_change && !known && !instance.is_destroyed()) {
      fixed_parts.set(element, { parent, parts: fixed });
    }
    // Whoever wants only what can't change leaves the fixed parts for those who come later.
    if (refusal) throw refusal;
    const look: ElementLook = { style: {}, moving: undefined, background, parts };
    rules.forEach(({ moves }, at) => {
      const style = parts[at];
      const transitions = may_change && !fixed[at] && moves && find_transitions(instance, moves);
      if (transitions) {
        look.moving ??= [];
        look.moving.push(moving_style(style, transitions, moves));
      } else Object.assign(look.style, style);
    });
    return look;
  };
  compute.fix = fix;
  return compute;
}

/**
 * Of a look that can change most styles can't: they are worked out once for all instances of the element,
 * as long as they stand in the same parent element.
 */
interface FixedParts {
  parent: object | undefined;
  /** By the place of the rule; nothing for one that can change. */
  parts: (Style | undefined)[];
}

/** What a view is without a word: a style that never changes needn't say it. */
const plain: Style = {
  alignContent: 'flex-start',
  backgroundColor: 'transparent',
  borderRadius: 0,
  borderWidth: 0,
  flexDirection: 'column',
  flexShrink: 0,
  flexWrap: 'nowrap',
  height: 'auto',
  justifyContent: 'flex-start',
  minHeight: 0,
  minWidth: 0,
  opacity: 1,
  paddingBottom: 0,
  paddingLeft: 0,
  paddingRight: 0,
  paddingTop: 0,
  width: 'auto',
};

/** Styles that never change, by their content. */
const registered = new Map<string, Style>();

function register(style: Style): Style {
  const told: Record<string, unknown> = {};
  let content = '';
  // One pass without lists: a view that opens for the first time registers hundreds.
  for (const key in style) {
    const value = style[key as keyof Style];
    if (value === undefined || value === plain[key as keyof Style]) continue;
    told[key] = value;
    content += `${key}:${typeof value === 'number' ? value : JSON.stringify(value)};`;
  }
  let known = registered.get(content);
  if (!known) {
    known = StyleSheet.create({ style: told }).style as Style;
    registered.set(content, known);
  }
  return known;
}

const fix = ({ style, ...look }: ElementLook): ElementLook => ({
  ...look,
  style: register(style),
  is_fixed: true,
  parts: [],
});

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
  const PlainView = is_animated(style) ? Animated.View : 'accessible' in props ? View : BareView;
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

/**
 * The same where nothing is said of the view but what it holds. Hundreds of these may never change: such a
 * one is drawn without the detours, and without a ref until somebody asks for its size (`scroll_to_self`).
 */
export function draw_plain_view(
  instance: ElementInstance,
  look: ElementLook | undefined,
  children: ReactNode,
  key?: string,
): ReactNode {
  const { taps, presses } = awaited_of(instance.element);
  const is_plain = look?.is_fixed && !look.background && !instance.asked && !taps && !presses;
  if (!is_plain || Lib()?.workflow.debugger) return draw_view(instance, look, { children }, key);
  return (
    <BareView key={key} style={look.style}>
      {children}
    </BareView>
  );
}

/** What a view holds keeps its place when it gets a background, or loses it. */
function with_background(
  instance: ElementInstance,
  look: ElementLook | undefined,
  children: ReactNode,
): ReactNode {
  if (look?.is_fixed && !look.background) return children;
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
  return <BareText {...said_of_texts} {...props} style={[below_text_style, look?.style, style]} />;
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
