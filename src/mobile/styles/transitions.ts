import { useMemo, useRef, useState } from 'react';
import { useAnimatedStyle } from 'react-native-reanimated';
import { NOT_STATIC_PROP } from '@/constants/elements';
import type { ElementInstance } from '@/core/element_instance';
import { useLook } from '../hooks/look';
import { move } from './movements';
import type { Moves, Style, StyleRule } from './rules';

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

/** A style on its way to what the element's properties say now. */
export interface MovingStyle {
  /** Nothing until it is known: what comes then doesn't move. */
  style: Style | undefined;
  transitions: TransitionData;
  /** Read only when it moves (see `Moves`). */
  readonly apply: Moves['apply'];
}

export const moving_style = (
  style: Style | undefined,
  transitions: TransitionData,
  moves: Moves,
): MovingStyle => ({
  style,
  transitions,
  get apply() {
    return moves.apply;
  },
});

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
  if (!instance.element.has_transitions()) return undefined;
  if (!can_change(instance, watched(instance))) return undefined;
  const transitions = get_transition_data(instance, keys(instance));
  return transitions.some(Boolean) ? transitions : undefined;
}

interface Shown {
  instance: ElementInstance;
  moving: readonly MovingStyle[];
  before?: readonly MovingStyle[];
}

/**
 * For an animated view. What appears stands in its place at once; later values are moved to. A view that has
 * stood still until now says where.
 */
export function useMovingStyle(
  instance: ElementInstance,
  moving: readonly MovingStyle[],
  stood?: readonly MovingStyle[],
): Style {
  const held = useRef<Shown>({ instance, moving, before: stood });
  const shown = held.current;
  if (shown.instance !== instance) held.current = { instance, moving };
  else if (shown.moving !== moving) held.current = { instance, moving, before: shown.moving };
  const { before } = held.current;
  const [start] = useState(() => ({ place: stood }));
  return useAnimatedStyle(() => {
    // An animation comes from what the first run gives, which is here and not on the UI thread.
    const { place } = start;
    start.place = undefined;
    return place ? move(place) : move(moving, before);
  }, [moving, before]) as Style;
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
export function useRule(instance: ElementInstance, rule: StyleRule): Style {
  const { style, moving } = useRuleParts(instance, rule);
  const use = moving ? useMovingStyle : useNothing;
  return use(instance, moving ?? no_parts) ?? style ?? nothing;
}

const no_parts: readonly MovingStyle[] = [];
const useNothing = () => undefined;

/** For a view that stands still until its style first changes (`standing`). */
export function useRuleParts(instance: ElementInstance, { get, moves }: StyleRule) {
  const style = useLook(instance, get);
  const [transitions] = useState(() => moves && find_transitions(instance, moves));
  const moving = useMemo(
    () => (transitions && moves ? [moving_style(style, transitions, moves)] : undefined),
    [style, transitions],
  );
  return { style, moving };
}
