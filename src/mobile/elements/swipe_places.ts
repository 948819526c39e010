/*
 * Where a swiped row comes to rest, and where its actions stand meanwhile. All of it runs on the UI
 * thread, in points. The shift is above 0 when the row has moved right.
 */

export type Side = 'leading' | 'trailing';
export type SwipeState = 'closed' | 'open-left' | 'open-right' | 'full-left' | 'full-right';

export interface Row {
  state: SwipeState;
  width: number;
  /** Of all actions of the side together; 0 where there are none. */
  leading: number;
  trailing: number;
  allowLeadingFullSwipe: boolean;
  allowTrailingFullSwipe: boolean;
}

interface Rest {
  at: number;
  state: SwipeState;
}

const VELOCITY_DAMPENING_FACTOR = 5;
/** How long a released row goes on with its damped velocity, in seconds. */
const GLIDE_TIME = 0.2;
/** In points per second: a faster finger means a full swipe, wherever the row is. */
const FULL_SWIPE_VELOCITY = 200;
/** Part of the row's width. */
export const ACTION_FULL_SWIPE_POINT = 0.8;

export function find_rest(shift: number, velocity: number, row: Row): Rest {
  'worklet';
  const { width, leading, trailing, state } = row;
  const open_left: Rest = { at: leading, state: 'open-left' };
  const open_right: Rest = { at: -trailing, state: 'open-right' };
  const offered: Rest[] = [{ at: 0, state: 'closed' }];
  if (leading && state !== 'open-right') {
    offered.push(open_left);
    if (row.allowLeadingFullSwipe) offered.unshift({ at: width, state: 'full-left' });
  }
  if (trailing && state !== 'open-left') {
    if (row.allowTrailingFullSwipe) offered.unshift({ at: -width, state: 'full-right' });
    offered.unshift(open_right);
  }

  const aim = shift + (velocity / VELOCITY_DAMPENING_FACTOR) * GLIDE_TIME;
  const nearest = offered.reduce((best, one) =>
    Math.abs(one.at - aim) < Math.abs(best.at - aim) ? one : best,
  );
  const is_full = nearest.state === 'full-left' || nearest.state === 'full-right';
  const is_meant =
    Math.abs(velocity) >= FULL_SWIPE_VELOCITY || Math.abs(shift) >= width * ACTION_FULL_SWIPE_POINT;
  if (!is_full || is_meant) return nearest;
  return nearest.state === 'full-right' ? open_right : open_left;
}

export const sum = (widths: readonly number[]): number => {
  'worklet';
  return widths.reduce((total, width) => total + width, 0);
};

/** The share of the side between each action and the row's content, from 0 to 1. */
function find_positions(side: Side, widths: readonly number[]): number[] {
  'worklet';
  const total = sum(widths);
  return widths.map((_, at) => {
    const between = side === 'leading' ? widths.slice(at + 1) : widths.slice(0, at);
    return total ? sum(between) / total : 0;
  });
}

interface Action {
  side: Side;
  /** Of all actions of the side, from left to right. */
  widths: readonly number[];
  index: number;
  isFullSwipeAction: boolean;
}

/** Distances from the edge of the row's content. */
export interface Place {
  offset: number;
  is_raised: boolean;
  background: { width: number; offset: number };
}

/**
 * The actions fan out as the row opens. With `expansion`, from 0 to 1, the one that a full swipe runs
 * covers the others.
 */
export function place_action(action: Action, shift: number, expansion: number): Place {
  'worklet';
  const { side, widths, index, isFullSwipeAction } = action;
  const uncovered = Math.abs(shift);
  const width = widths[index] ?? 0;
  if (widths.length === 1) {
    const beyond = uncovered - width;
    return {
      offset: beyond < 0 ? 0 : beyond * (1 - expansion),
      is_raised: false,
      // It covers the whole side, also where the action has moved on.
      background: { width: uncovered + 1, offset: beyond < 0 ? 0 : -beyond * (1 - expansion) },
    };
  }
  const positions = find_positions(side, widths);
  const own = (positions[index] ?? 0) * (isFullSwipeAction ? 1 - expansion : 1);
  const next = positions[side === 'leading' ? index - 1 : index + 1] ?? 1;
  return {
    offset: own * uncovered,
    is_raised: side === 'leading' && isFullSwipeAction && expansion > 0,
    background: { width: Math.max(width, (next - own) * uncovered) + 1, offset: 0 },
  };
}
