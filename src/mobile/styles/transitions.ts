import { useMemo, useRef, useState } from 'react';
import { Easing, useAnimatedStyle, withTiming } from 'react-native-reanimated';
import { NOT_STATIC_PROP } from '@/constants/elements';
import type { ElementInstance } from '@/core/element_instance';
import { useLook } from '../hooks/look';
import type { Moves, Style, StyleRule } from './rules';

// A worklet takes along what it uses when it is made: so what it calls stands above it.

/** Milliseconds and the name of an easing. */
export type TransitionValue = readonly [duration: number | undefined, easing: string | undefined];
/** One member for each transition key that was asked for. */
export type TransitionData = readonly (TransitionValue | undefined)[];

const get_transition_data = (
  { element }: ElementInstance,
  keys: readonly string[],
): TransitionData =>
  keys.map((key) => {
    const transition = element.transition(key);
    return transition?.exists()
      ? [transition.duration() ?? undefined, transition.fn() ?? undefined]
      : undefined;
  });

export const useTransitionData = (
  instance: ElementInstance,
  keys: readonly string[],
): TransitionData => useMemo(() => get_transition_data(instance, keys), [instance, ...keys]);

/** Runs on the UI thread. "ease" is "ease-in" here, and what has no name of these is even. */
export function createEasing(name: string | undefined): (time: number) => number {
  'worklet';
  const ease = Easing.bezierFn(0.42, 0, 1, 1);
  switch (name) {
    case 'ease':
    case 'ease-in':
      return ease;
    case 'ease-out':
      return Easing.out(ease);
    case 'ease-in-out':
      return Easing.inOut(ease);
    case 'step-start':
      return Easing.steps(1, true);
    case 'step-end':
      return Easing.steps(1, false);
    default:
      return Easing.linear;
  }
}

/** The value, or its animation towards the value. Runs on the UI thread. */
export function mapTransition<T>(
  value: T,
  transition: TransitionValue | undefined,
  fallback?: T,
): T {
  'worklet';
  const target = value ?? fallback;
  if (!transition || target == null) return value;
  const [duration, easing] = transition;
  const settings = { easing: createEasing(easing) };
  const animation = withTiming(
    target as number,
    duration === undefined ? settings : { ...settings, duration },
  );
  return animation as T;
}

/** A style on its way to what the element's properties say now. */
export interface MovingStyle {
  /** Nothing until it is known: what comes then doesn't move. */
  style: Style | undefined;
  transitions: TransitionData;
  apply: Moves['apply'];
}

/** Whether one of the properties can have another value later. */
export function can_change({ element }: ElementInstance, names: readonly string[]): boolean {
  const known = element.stored_node.get_precomputed();
  return names.some((name) => known[name] === NOT_STATIC_PROP);
}

/** Nothing where the style stays as it is, or changes at once. */
export function find_transitions(
  instance: ElementInstance,
  { watched, keys }: Pick<Moves, 'watched' | 'keys'>,
): TransitionData | undefined {
  if (!can_change(instance, watched(instance))) return undefined;
  const transitions = get_transition_data(instance, keys(instance));
  return transitions.some(Boolean) ? transitions : undefined;
}

/** In place of no limit. Nothing is as large, and nothing moves there or comes from there. */
export const UNLIMITED = 1_000_000;

function can_move(from: unknown, to: unknown): boolean {
  'worklet';
  if (typeof from === 'number' && typeof to === 'number') {
    return from < UNLIMITED && to < UNLIMITED;
  }
  if (typeof from !== 'string' || typeof to !== 'string') return false;
  return from.endsWith('%') === to.endsWith('%');
}

function move(moving: readonly MovingStyle[], before?: readonly MovingStyle[]): Style {
  'worklet';
  const style: Record<string, unknown> = {};
  moving.forEach((part, at) => {
    if (!part.style) return;
    const last = before?.[at]?.style;
    const from = (last ? part.apply(last, []) : {}) as Record<string, unknown>;
    const to = part.apply(part.style, []) as Record<string, unknown>;
    const way = part.apply(part.style, part.transitions) as Record<string, unknown>;
    for (const key of Object.keys(way)) {
      style[key] = can_move(from[key], to[key]) ? way[key] : to[key];
    }
  });
  return style as Style;
}

interface Shown {
  instance: ElementInstance;
  moving: readonly MovingStyle[];
  before?: readonly MovingStyle[];
}

/** For an animated view. What appears stands in its place at once; later values are moved to. */
export function useMovingStyle(instance: ElementInstance, moving: readonly MovingStyle[]): Style {
  const held = useRef<Shown>({ instance, moving });
  const shown = held.current;
  if (shown.instance !== instance) held.current = { instance, moving };
  else if (shown.moving !== moving) held.current = { instance, moving, before: shown.moving };
  const { before } = held.current;
  return useAnimatedStyle(() => move(moving, before), [moving, before]) as Style;
}

/** Whether only an animated view takes the style. */
export const is_animated = (style: unknown): boolean =>
  Array.isArray(style)
    ? style.some(is_animated)
    : typeof style === 'object' && !!style && 'viewDescriptors' in style;

const nothing: Style = {};

/** One style by itself, for an animated view. */
export function useTransitionedStyle(
  instance: ElementInstance,
  watched: readonly string[],
  get: StyleRule['get'],
  keys: readonly string[],
  apply: Moves['apply'],
): Style {
  const rule = { get, moves: { watched: () => watched, keys: () => keys, apply } };
  return useRule(instance, rule);
}

/** Whether the style moves is decided at the first draw, for as long as the component lives. */
export function useRule(instance: ElementInstance, { get, moves }: StyleRule): Style {
  const style = useLook(instance, get);
  const [transitions] = useState(() => moves && find_transitions(instance, moves));
  const moving = useMemo(
    () => (transitions && moves ? [{ style, transitions, apply: moves.apply }] : []),
    [style, transitions],
  );
  const use = transitions ? useMovingStyle : useAsItIs;
  return use(instance, moving, style) ?? nothing;
}

const useAsItIs = (_: ElementInstance, _moving: unknown, style: Style | undefined) => style;
