import { Easing, withTiming } from 'react-native-reanimated';
import type { Style } from './rules';
import type { MovingStyle, TransitionData, TransitionValue } from './transitions';

/*
 * How styles move, on the UI thread. A function for that thread takes along what it uses when it is made,
 * which needs the library for animations. So these stand in a module of their own, and whoever names one
 * does it in a function: the module runs with the first element that moves.
 */

// What such a function calls stands above it.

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

export function move(moving: readonly MovingStyle[], before?: readonly MovingStyle[]): Style {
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

export function applyElementLayoutTransitions(style: Style, transitions: TransitionData): Style {
  'worklet';
  const [minWidth, maxWidth, minHeight, maxHeight, top, right, bottom, left] = transitions;
  const is_in_line = style.position !== 'absolute';
  return {
    ...style,
    minWidth: mapTransition(style.minWidth ?? 0, minWidth),
    maxWidth: mapTransition(style.maxWidth ?? UNLIMITED, maxWidth),
    minHeight: mapTransition(style.minHeight ?? 0, minHeight),
    maxHeight: mapTransition(style.maxHeight ?? UNLIMITED, maxHeight),
    marginTop: mapTransition(style.marginTop ?? 0, top),
    // In a row of a phone it stands for the margin.
    top: is_in_line ? mapTransition(style.top ?? 0, top) : style.top,
    marginRight: mapTransition(style.marginRight ?? 0, right),
    marginBottom: mapTransition(style.marginBottom ?? 0, bottom),
    marginLeft: mapTransition(style.marginLeft ?? 0, left),
  };
}

/** What all sides have, the same of each side, and what it is without a border. */
const animated = [
  [
    'borderWidth',
    ['borderTopWidth', 'borderRightWidth', 'borderBottomWidth', 'borderLeftWidth'],
    0,
  ],
  [
    'borderColor',
    ['borderTopColor', 'borderRightColor', 'borderBottomColor', 'borderLeftColor'],
    'transparent',
  ],
  [
    'borderRadius',
    [
      'borderTopLeftRadius',
      'borderTopRightRadius',
      'borderBottomRightRadius',
      'borderBottomLeftRadius',
    ],
    0,
  ],
] as const;

/** Each side moves by itself: with its own transition, else with that of the whole border. */
export function applyBorderTransitions(border: Style, transitions: TransitionData): Style {
  'worklet';
  const moving: Record<string, unknown> = { borderStyle: border.borderStyle ?? 'solid' };
  animated.forEach(([whole, sides, none], aspect) => {
    sides.forEach((side, at) => {
      const own = transitions[4 * aspect + 3 + at];
      const value = border[side] ?? border[whole] ?? none;
      moving[side] = mapTransition(value, own ?? transitions[aspect]);
    });
  });
  return moving as Style;
}

export function applyBackgroundTransitions(style: Style, [transition]: TransitionData): Style {
  'worklet';
  return { backgroundColor: mapTransition(style.backgroundColor ?? 'transparent', transition) };
}

export function move_icon_color({ color }: Style, [transition]: TransitionData): Style {
  'worklet';
  return { color: mapTransition(color, transition) };
}

export function move_icon_size({ width, height }: Style, [transition]: TransitionData): Style {
  'worklet';
  return { width: mapTransition(width, transition), height: mapTransition(height, transition) };
}

/** Each key of the style moves with the transition at the same place. */
export function movement_of(keys: readonly (keyof Style)[]) {
  return (style: Style, transitions: TransitionData): Style => {
    'worklet';
    const moving: Record<string, unknown> = { ...style };
    keys.forEach((key, at) => {
      moving[key] = mapTransition(style[key], transitions[at]);
    });
    return moving as Style;
  };
}
