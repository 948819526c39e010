/*
 * Lets a cell be dragged sideways off its actions, and remembers for each cell where it came to
 * rest. The gesture runs in worklets: they move the shared shift, read what React knows of the row
 * from info, and report back through scheduleOnRN. When the finger lifts, find_rest chooses the
 * state and the place of rest. A full swipe then passes through more steps: the row springs to its
 * rest, the action expands, its workflows run, and the row closes. As the component may be handed
 * another cell at any time, a layout effect brings the shared values in line with the record of
 * that cell.
 */
import { type ReactNode, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Gesture, GestureDetector, State } from 'react-native-gesture-handler';
import Animated, {
  type SharedValue,
  useAnimatedReaction,
  useAnimatedStyle,
  useSharedValue,
  withDelay,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { run_element_workflow_if_debugger_allow } from '@/core/core_elements/core_elements_utilities/element_workflows';
import type { GroupItem } from '@/core/core_elements/shared/group_item_node';
import { key_of } from '@/core/core_elements/shared/lists';
import { is_same_target, type Target, target_of } from '@/core/core_elements/shared/touch_targets';
import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { get_or_make } from '@/u/shared/get_or_make';
import { useWatcher } from '../hooks/watchers';
import { SwipeActionComponent } from './SwipeAction';
import {
  SwipeableElementWrapperContext,
  type SwipeableRow,
} from './SwipeableElementWrapperContext';
import {
  ACTION_FULL_SWIPE_POINT,
  find_rest,
  type Side,
  type SwipeState,
  sum,
} from './swipe_places';

/** Times in milliseconds. */
export const animationConstants = {
  ACTION_EXPANSION_ANIMATION_DURATION: 200,
  SNAP_POINT_ANIMATION_DURATION: 1500,
  SNAP_POINT_ANIMATION_DAMPING: 0.5,
  /** In points around the place of rest. */
  SNAP_POINT_ANIMATION_CLAMP: 2,
  FULL_ACTION_CLOSE_DELAY: 100,
  ACTION_CLOSE_DURATION: 500,
  ACTION_CLOSE_DAMPING_RATIO: 1,
};
const times = animationConstants;

/** How a cell has been swiped. The component may show another cell meanwhile, and the cell another thing. */
interface Swiped {
  /**
   * On release this is already the state that the row is heading for, while the spring is still
   * under way.
   */
  state: SwipeState;
  /** Where it rests. */
  at: number;
  /**
   * What the cell showed when it was swiped. Only `closed` goes without it.
   */
  target?: Target;
}
/**
 * Held outside the component, so that a cell is found open again when another row shows it. The
 * weak keys keep no cell alive.
 */
const swiped = new WeakMap<ElementInstance, Swiped>();
const closed: Swiped = { state: 'closed', at: 0 };

/**
 * A record counts only while the cell shows the same target as when it was swiped. Otherwise an
 * open row would pass its state on to the next thing in that cell.
 */
function swipe_of(cell: ElementInstance): Swiped {
  const found = swiped.get(cell);
  return found?.target && is_same_target(found.target, target_of(cell)) ? found : closed;
}

/**
 * Keyed by the stored node of the item, not by the cell.
 */
const known_items = new WeakMap<GenericElement, boolean>();

/** Whether something lies behind the cells of this item. */
export const has_swipe_actions = ({ stored_node: item }: GenericElement): boolean =>
  get_or_make(known_items, item, () =>
    item
      .elements()
      .to_array()
      .some((element) => element.type() === 'SwipeAction'),
  );

interface Actions {
  leading: ElementInstance[];
  trailing: ElementInstance[];
}

const no_actions: Actions = { leading: [], trailing: [] };

/** Those that no workflow has hidden, from left to right. Reactive. */
function find_actions(cell: ElementInstance): Actions {
  const order = (action: ElementInstance): number => action.get_static_property('order') ?? 0;
  // filter makes a new array, so sorting leaves the cell's children as they are. Actions of equal
  // order, or without one, keep the order of the children.
  const actions = cell.children
    .filter((child) => child.element.type() === 'SwipeAction' && child.is_visible_me())
    .sort((a, b) => order(a) - order(b));
  const on = (side: Side) =>
    actions.filter((action) => action.get_static_property('swipe_action_side') === side);
  return { leading: on('leading'), trailing: on('trailing') };
}

interface Info {
  state: SwipeState;
  leading: string[];
  trailing: string[];
  allowLeadingFullSwipe: boolean;
  allowTrailingFullSwipe: boolean;
}

const ids = (actions: ElementInstance[]) => actions.map((action) => action.element_id());

/** The list item decides about full swipes. */
function full_swipes(cell: ElementInstance) {
  const item = (cell.element as GroupItem).repeating_instance;
  // Anything but a plain true, such as an empty value, forbids the full swipe.
  const allows = (name: string) => evaluate_property(item, name) === true;
  return {
    allowLeadingFullSwipe: allows('allow_leading_full_swipe'),
    allowTrailingFullSwipe: allows('allow_trailing_full_swipe'),
  };
}
const none_allowed = { allowLeadingFullSwipe: false, allowTrailingFullSwipe: false };

interface Props {
  /** The cell. */
  instance: ElementInstance;
  children: ReactNode;
}

/** A row that can be moved aside, to reach the actions behind it. */
export function SwipeableElementWrapper({ instance, children }: Props) {
  // The record of swipes lies outside React, so a change to it must ask for a render. Each call
  // passes a new object, which React never takes for the old state.
  const [, redraw] = useState({});
  // Tells when the same cell comes to show another thing, which the instance alone would not
  // reveal.
  const thing = useWatcher(() => key_of(instance.state('group_data')), [instance]);
  // Read anew at each render; set_state below writes the record before it asks for the redraw.
  const { state } = swipe_of(instance);
  const actions = useWatcher(() => find_actions(instance), [instance]) ?? no_actions;
  const allowed = useWatcher(() => full_swipes(instance), [instance]) ?? none_allowed;
  /** Most rows are never swiped: the first touch draws what lies behind. */
  const [is_touched, set_touched] = useState(false);

  // Positive when the row has moved to the right and uncovers the leading actions, negative for
  // the trailing ones.
  const shift = useSharedValue(0);
  const rowWidth = useSharedValue(0);
  const widths = useSharedValue<Record<string, number>>({});
  // From 0 to 1: how far the action of a full swipe has spread over its side.
  const actionExpansionFactor = useSharedValue(0);
  /** Nothing once the row shows another thing than the one that the finger went down on. */
  const touchStart = useSharedValue<Point | undefined>(undefined);
  const is_finishing = useSharedValue(false);
  // A copy of the React state for the worklets. The gesture reads it at the moment of the touch
  // and need not be built again when the actions or permissions change.
  const info = useSharedValue<Info>({ state, leading: [], trailing: [], ...none_allowed });
  const { leading, trailing } = actions;

  useLayoutEffect(() => {
    info.set({ state, leading: ids(leading), trailing: ids(trailing), ...allowed });
  }, [info, state, leading, trailing, allowed]);

  /** What happens to the cell that the row shows now. */
  const row = useRef({ instance, full_swipe: undefined as FullSwipe | undefined });
  // Made once, so these functions keep their identity and the gesture stays the same. They must
  // therefore reach the present cell through the ref and not through the props of the first
  // render.
  const [on] = useState(() => {
    const set_state = (state: SwipeState, at: number) => {
      const { instance } = row.current;
      swiped.set(instance, { state, at, target: target_of(instance) });
      redraw({});
    };
    return {
      touch: () => set_touched(true),
      release(state: SwipeState, at: number) {
        const target = target_of(row.current.instance);
        // The full swipe is noted as soon as the finger lifts. If the row is handed to another
        // cell during the animation, the cleanup below still finds it.
        if (state === 'full-left') row.current.full_swipe = { side: 'leading', target };
        if (state === 'full-right') row.current.full_swipe = { side: 'trailing', target };
        set_state(state, at);
      },
      finish_full_swipe() {
        const { full_swipe } = row.current;
        if (!full_swipe) return;
        // Cleared before anything runs, since both the end of the animation and the cleanup call
        // this function. The second call finds nothing and returns.
        row.current.full_swipe = undefined;
        const { side, target } = full_swipe;
        // Its thing may have gone, and another have come in its place.
        if (is_same_target(target, target_of(target.instance))) {
          runActionWorkflows(target.instance, side);
        }
        // The cell is closed even if its workflows were left out.
        set_state('closed', 0);
      },
      close() {
        shift.set(withSpring(0, { overshootClamping: true }));
        set_state('closed', 0);
      },
    };
  });

  // A full swipe counts, even if the row is scrolled away before it has come to its end.
  useLayoutEffect(() => {
    row.current.instance = instance;
    // Puts the row where this cell was left, without an animation. The swipe state is no
    // dependency of the effect: a redraw after a release or a close must not cut short the spring
    // that is running.
    const { at } = swipe_of(instance);
    if (shift.get() !== at) shift.set(at);
    // Makes the rest of a running pan count for nothing: a finger still on the screen must not
    // move the cell that has just come in.
    if (touchStart.get()) touchStart.set(undefined);
    if (is_finishing.get()) is_finishing.set(false);
    if (actionExpansionFactor.get()) actionExpansionFactor.set(0);
    // As a cleanup it runs before the next effect changes row.current, so it still closes the cell
    // that was swiped.
    return on.finish_full_swipe;
  }, [instance, thing, on, shift, touchStart, is_finishing, actionExpansionFactor]);

  const scope = useMemo(
    () => ({ shift, widths, actionExpansionFactor, closeSwipeableContainer: on.close }),
    [shift, widths, actionExpansionFactor, on],
  );
  // A new gesture is built only if one of these values is replaced, and so a redraw does not
  // disturb a pan in progress.
  const pan = useMemo(
    () => swipe({ ...scope, rowWidth, touchStart, is_finishing, info }, on),
    [scope, rowWidth, touchStart, is_finishing, info, on],
  );
  const moved = useAnimatedStyle(() => ({ transform: [{ translateX: shift.get() }] }));
  // A cell that was left open needs its actions at once, even though nobody has touched this row
  // yet.
  const is_closed = state === 'closed';
  return (
    <SwipeableElementWrapperContext value={scope}>
      <GestureDetector gesture={pan} touchAction="pan-y">
        <View
          style={styles.row}
          onLayout={({ nativeEvent }) => rowWidth.set(nativeEvent.layout.width)}
        >
          {(is_touched || !is_closed) && (
            <ActionsBehind
              {...actions}
              {...allowed}
              row={scope}
              rowWidth={rowWidth}
              is_finishing={is_finishing}
            />
          )}
          <Animated.View style={moved}>
            {children}
            {!is_closed && <Cover close={on.close} />}
          </Animated.View>
        </View>
      </GestureDetector>
    </SwipeableElementWrapperContext>
  );
}

/** The outermost action of the side stands for a full swipe. */
function runActionWorkflows(cell: ElementInstance, side: Side): void {
  // Looked up again at this moment, so an action that has been hidden since the swipe does not
  // run. The choice of the first or last one must match isFullSwipeAction in ActionsBehind.
  const { leading, trailing } = find_actions(cell);
  const action = side === 'leading' ? leading[0] : trailing.at(-1);
  const workflows = action?.element.get_related_workflows('ButtonClicked') ?? [];
  if (!action || !workflows.length) return;
  run_element_workflow_if_debugger_allow(action, 'ButtonClicked', undefined, workflows);
}

interface Point {
  x: number;
  y: number;
}

interface FullSwipe {
  side: Side;
  target: Target;
}

interface Values {
  shift: SharedValue<number>;
  widths: SharedValue<Record<string, number>>;
  actionExpansionFactor: SharedValue<number>;
  rowWidth: SharedValue<number>;
  touchStart: SharedValue<Point | undefined>;
  /** While a full swipe comes to its end, its action covers the others. */
  is_finishing: SharedValue<boolean>;
  info: SharedValue<Info>;
}

/**
 * Functions of the React side. Worklets may reach them only through scheduleOnRN.
 */
interface Told {
  touch: () => void;
  release: (state: SwipeState, at: number) => void;
  finish_full_swipe: () => void;
}

function swipe(values: Values, { touch, release, finish_full_swipe }: Told) {
  const { shift, widths, actionExpansionFactor, rowWidth, touchStart, is_finishing, info } = values;

  // The second half of a full swipe, once the row has come to rest: 200 ms for the action to
  // expand, a pause of 100 ms, then 500 ms for closing.
  const finish = () => {
    'worklet';
    const duration = times.ACTION_EXPANSION_ANIMATION_DURATION;
    const end = (is_covered?: boolean) => {
      'worklet';
      // An animation that was cut short calls back with false. The row may then show another cell,
      // and the cleanup of the effect has taken care of the swipe.
      if (!is_covered) return;
      scheduleOnRN(finish_full_swipe);
      const close = withSpring(
        0,
        {
          overshootClamping: true,
          duration: times.ACTION_CLOSE_DURATION,
          dampingRatio: times.ACTION_CLOSE_DAMPING_RATIO,
        },
        () => {
          'worklet';
          // Reset only after the closing spring, so that the action stays expanded while the row
          // moves back over it.
          is_finishing.set(false);
          actionExpansionFactor.set(0);
        },
      );
      shift.set(withDelay(times.FULL_ACTION_CLOSE_DELAY, close));
    };
    actionExpansionFactor.set(withTiming(1, { duration }, end));
  };

  return Gesture.Pan()
    .manualActivation(true)
    .onTouchesDown((event) => {
      'worklet';
      const [touch] = event.changedTouches;
      // In screen coordinates, which do not shift along with the row that is being moved.
      if (touch) touchStart.set({ x: touch.absoluteX, y: touch.absoluteY });
    })
    .onTouchesMove((event, manager) => {
      'worklet';
      const [moved] = event.changedTouches;
      const start = touchStart.get();
      // Once the pan is active there is nothing left to decide, and onChange does the work.
      if (!moved || event.state === State.ACTIVE) return;
      if (!start) {
        manager.fail();
        return;
      }
      const { state } = info.get();
      const x = Math.abs(moved.absoluteX - start.x);
      const y = Math.abs(moved.absoluteY - start.y);
      // Decided at the first move. A finger that went 6 across and 10 down starts the swipe, as 12
      // > 10; with 5 across, 10 > 10 fails and the touch is left to the scrolling list. During a
      // full swipe no new one can begin.
      if (2 * x > y && state !== 'full-left' && state !== 'full-right') {
        manager.activate();
        // Told only here, so that mere scrolling does not draw the actions.
        scheduleOnRN(touch);
      } else manager.fail();
    })
    .onChange((event) => {
      'worklet';
      if (!touchStart.get()) return;
      const width = rowWidth.get();
      // changeX is the step since the last event, so it is added up. The row moves by its own
      // width at most: at 290 of 300 points, a step of 20 ends at 300.
      shift.set(Math.min(width, Math.max(-width, shift.get() + event.changeX)));
    })
    .onEnd((event) => {
      'worklet';
      if (!touchStart.get()) return;
      const { leading, trailing, ...row } = info.get();
      // The width of a whole side. Actions that have not been measured yet add 0.
      const total = (ids: string[]) => sum(ids.map((id) => widths.get()[id] ?? 0));
      const velocity = event.velocityX;
      const rest = find_rest(shift.get(), velocity, {
        ...row,
        width: rowWidth.get(),
        leading: total(leading),
        trailing: total(trailing),
      });
      // Told before the spring starts, so that the cell's record does not depend on the animation
      // reaching its end.
      scheduleOnRN(release, rest.state, rest.at);
      if (rest.state === 'full-left' || rest.state === 'full-right') {
        // Set before the spring, to keep the reaction in ActionsBehind from driving the expansion
        // while finish does so.
        is_finishing.set(true);
        const end = (is_there?: boolean) => {
          'worklet';
          // If the spring is interrupted, the action does not expand from here.
          if (is_there) finish();
        };
        shift.set(withSpring(rest.at, { velocity, overshootClamping: true }, end));
        return;
      }
      const clamp = times.SNAP_POINT_ANIMATION_CLAMP;
      // The low damping lets the row bounce, and the clamp keeps that small: around a rest of 80
      // it stays between 78 and 82.
      shift.set(
        withSpring(rest.at, {
          velocity,
          duration: times.SNAP_POINT_ANIMATION_DURATION,
          dampingRatio: times.SNAP_POINT_ANIMATION_DAMPING,
          clamp: { min: rest.at - clamp, max: rest.at + clamp },
        }),
      );
    });
}

interface BehindProps extends Actions {
  row: SwipeableRow;
  allowLeadingFullSwipe: boolean;
  allowTrailingFullSwipe: boolean;
  rowWidth: SharedValue<number>;
  is_finishing: SharedValue<boolean>;
}

/** The actions of both sides, as far as the row has uncovered them. */
function ActionsBehind({ row, leading, trailing, rowWidth, is_finishing, ...allows }: BehindProps) {
  const { allowLeadingFullSwipe, allowTrailingFullSwipe } = allows;
  const { shift, actionExpansionFactor } = row;
  // The strips are as wide as the uncovered part: a shift of 80 gives 80 and 0, a shift of -50
  // gives 0 and 50.
  const leading_style = useAnimatedStyle(() => ({ width: Math.max(0, shift.get()) }));
  const trailing_style = useAnimatedStyle(() => ({ width: Math.max(0, -shift.get()) }));
  // While the finger drags, passing the full swipe point expands the outermost action and going
  // back shrinks it again. A side that does not allow full swipes never passes it.
  useAnimatedReaction(
    () => {
      const shifted = shift.get();
      const point = rowWidth.get() * ACTION_FULL_SWIPE_POINT;
      return (
        (allowLeadingFullSwipe && shifted > point) || (allowTrailingFullSwipe && -shifted > point)
      );
    },
    (is_expanded, before) => {
      // The first run has no earlier value and animates nothing. During a full swipe the closing
      // row passes the point again, which must not shrink the action early.
      if (before === null || is_expanded === before || is_finishing.get()) return;
      const duration = times.ACTION_EXPANSION_ANIMATION_DURATION;
      actionExpansionFactor.set(withTiming(is_expanded ? 1 : 0, { duration }));
    },
  );
  return (
    <>
      <Animated.View style={[styles.leading, leading_style]}>
        {leading.map((action, at) => (
          <SwipeActionComponent
            key={action.element.ssr_key()}
            instance={action}
            row={row}
            side="leading"
            actions={ids(leading)}
            isFullSwipeAction={allowLeadingFullSwipe && at === 0}
          />
        ))}
      </Animated.View>
      <Animated.View style={[styles.trailing, trailing_style]}>
        {trailing.map((action, at) => (
          <SwipeActionComponent
            key={action.element.ssr_key()}
            instance={action}
            row={row}
            side="trailing"
            actions={ids(trailing)}
            isFullSwipeAction={allowTrailingFullSwipe && at === trailing.length - 1}
          />
        ))}
      </Animated.View>
    </>
  );
}

/** A tap on an open row closes it, and reaches nothing in it. */
function Cover({ close }: { close: () => void }) {
  // runOnJS is needed because close sets React state and is no worklet.
  const tap = useMemo(() => Gesture.Tap().runOnJS(true).onStart(close), [close]);
  return (
    <GestureDetector gesture={tap} touchAction="pan-y">
      <View style={StyleSheet.absoluteFill} />
    </GestureDetector>
  );
}

/**
 * Each strip clips its buttons to the uncovered width, and the row clips whatever is moved beyond
 * its edges.
 */
const styles = StyleSheet.create({
  row: { overflow: 'hidden' },
  leading: { position: 'absolute', top: 0, bottom: 0, left: 0, overflow: 'hidden' },
  trailing: { position: 'absolute', top: 0, bottom: 0, right: 0, overflow: 'hidden' },
});
