import equal from 'fast-deep-equal';
import { useEffect, useRef, useState } from 'react';
import type { ElementInstance } from '@/core/element_instance';
import type { ViewRef } from './layoutHooks';
import { MovedView } from './moved_view';
import type { Style, StyleRule } from './rules';
import { type MovingStyle, useMovingStyle, useRuleParts } from './transitions';

/*
 * Most elements that could move never do, and none does when it appears. So each is drawn as one that stands
 * still, and when its style changes for the first time, a `Mover` takes over the view that is there.
 */

/** From the first change on. */
interface Way {
  instance: ElementInstance;
  before: readonly MovingStyle[];
  moving: readonly MovingStyle[];
}

export interface Standing {
  /** Stays once there is a way: the mover then sets all that the style may have. */
  still: Style;
  /** For the mover, which is drawn beside the view. */
  way?: Way;
}

interface Held extends Standing {
  instance: ElementInstance;
  moving: readonly MovingStyle[];
}

export function useStanding(instance: ElementInstance, moving: readonly MovingStyle[]): Standing {
  const held = useRef<Held>(undefined);
  const last = held.current;
  if (last?.instance === instance && last.moving === moving) return last;
  const has_way = last && (last.way || (last.instance === instance && moves(last.moving, moving)));
  const now: Held = { instance, moving, still: has_way ? last.still : join(moving) };
  if (has_way) now.way = { instance, before: last.way?.before ?? last.moving, moving };
  held.current = now;
  return now;
}

const nothing: readonly MovingStyle[] = [];

/** The same for one style by itself. */
export function useStandingRule(instance: ElementInstance, rule: StyleRule): Standing {
  const { style = none, moving } = useRuleParts(instance, rule);
  const standing = useStanding(instance, moving ?? nothing);
  return moving ? standing : { still: style };
}

const none: Style = {};

const join = (moving: readonly MovingStyle[]): Style =>
  Object.assign({}, ...moving.map(({ style }) => style));

/** What has only now become known doesn't move. */
const moves = (before: readonly MovingStyle[], now: readonly MovingStyle[]): boolean =>
  now.some(({ style }, at) => {
    const last = before[at]?.style;
    return !!last && !equal(last, style);
  });

interface Props {
  way: Way;
  view: ViewRef;
  /** Whether the style's keys are properties of the view. */
  as_props?: boolean;
}

/** Comes with the next draw: this one answers somebody, who needn't wait for the library. */
export function Mover(props: Props) {
  const [has_come, come] = useState(false);
  useEffect(() => come(true), []);
  return has_come && <MovingOn {...props} />;
}

function MovingOn({ way, view, as_props }: Props) {
  const style = useMovingStyle(way.instance, way.moving, way.before);
  return <MovedView view={view} {...(as_props ? { animatedProps: style } : { style })} />;
}
