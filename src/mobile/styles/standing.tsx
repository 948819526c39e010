import equal from 'fast-deep-equal';
import { useEffect, useMemo, useRef, useState } from 'react';
import type { ElementInstance } from '@/core/element_instance';
import type { ViewRef } from './layoutHooks';
import { MovedView } from './moved_view';
import { type Rests, useRest } from './rest';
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
  rests: Rests;
}

export interface Standing {
  /** Stays until the view rests again, once there is a way: the mover sets all that the style may have. */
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
  const [rest, rests] = useRest();
  const last = held.current;
  if (last?.instance !== instance || last.moving !== moving) {
    const has_way =
      last && (last.way || (last.instance === instance && moves(last.moving, moving)));
    held.current = { instance, moving, still: has_way ? last.still : join(moving) };
    if (has_way) {
      held.current.way = { instance, before: last.way?.before ?? last.moving, moving, rests };
    }
  }
  const { still, way } = held.current as Held;
  return { still: rest ? { ...still, ...rest } : still, way };
}

/** The same for styles by themselves, always the same ones. */
export function useStandingRules(instance: ElementInstance, ...rules: StyleRule[]): Standing {
  const parts = rules.map((rule) => useRuleParts(instance, rule));
  const moving = useMemo(
    () => parts.flatMap((part) => part.moving ?? []),
    parts.map((part) => part.moving),
  );
  const { still, way } = useStanding(instance, moving);
  const unmoved = parts.map((part) => (part.moving ? undefined : part.style));
  return { still: Object.assign({}, ...unmoved, still), way };
}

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
  const given = as_props ? { animatedProps: style } : { style };
  return <MovedView view={view} rests={way.rests} {...given} />;
}
