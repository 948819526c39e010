import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import type { HostInstance } from 'react-native';
import { Gesture, GestureDetector, PointerType, State } from 'react-native-gesture-handler';
import { type AnimatedRef, measure, useAnimatedRef, useSharedValue } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import type { WorkflowEngine } from '@/client/workflow/WorkflowEngine';
import { run_element_workflow_if_debugger_allow } from '@/core/core_elements/core_elements_utilities/element_workflows';
import {
  is_repeated_elsewhere,
  is_same_target,
  type Target,
  target_of,
} from '@/core/core_elements/shared/touch_targets';
import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { Lib } from '@/lib';
import { claim_taps } from '@/platform/finger_taps';
import { get_or_make } from '@/u/shared/get_or_make';
import type { ViewRef } from './styles/layoutHooks';

export interface GestureProps {
  /** Told of what the user does, after the element's workflows for it. */
  gestureCallback?: (gesture: 'tap' | 'press') => void;
  /** Feels taps also where no workflow waits for them. */
  gestureType?: 'tap';
}

interface Props extends GestureProps {
  instance: ElementInstance;
  viewRef: ViewRef;
  /** The element's view, which has that ref. */
  children: ReactNode;
  /** The key of that view, where it has one. */
  at?: string;
}

/**
 * Stands around the view of every element: it feels the finger, and scrolls to the element. It uses no
 * hook, and may be called.
 */
export function ElementWrapper(props: Props) {
  const { instance, viewRef, at } = props;
  // Lets "scroll_to_self" find the view.
  instance.setReactAnimatedRef(viewRef);
  const mobileDebugger = Lib()?.workflow.debugger;
  const view = with_gestures(props);
  if (!mobileDebugger) return view;
  return (
    <DebuggerWrapper key={at} instance={instance} viewRef={viewRef} mobileDebugger={mobileDebugger}>
      {view}
    </DebuggerWrapper>
  );
}

const workflows_of = (element: GenericElement, event: string) =>
  element.get_related_workflows(event);

/** Whether workflows wait for taps and for presses, by element. */
const awaited = new WeakMap<GenericElement, { taps: boolean; presses: boolean }>();

const gestures_of = (element: GenericElement) =>
  get_or_make(awaited, element, () => ({
    taps: workflows_of(element, 'ButtonClicked').length > 0,
    presses: workflows_of(element, 'ElementPressed').length > 0,
  }));

/** Where nobody waits for a gesture, the touches go to what holds the element. */
function with_gestures({ children, at, ...props }: Props): ReactNode {
  const { instance, gestureCallback, gestureType } = props;
  const { taps, presses } = gestures_of(instance.element);
  const feels_taps =
    taps || instance.is_asked('run_on_is_pressed') || (!!gestureCallback && gestureType === 'tap');
  if (!feels_taps && !presses) return children;
  return (
    <Recogniser key={at} {...props} feels_taps={feels_taps}>
      {children}
    </Recogniser>
  );
}

/** In milliseconds. */
const HOLD_TIME = 500;
const NO_LIMIT = 2 ** 31 - 1;

function Recogniser({
  instance,
  viewRef,
  gestureCallback,
  feels_taps,
  children,
}: Props & { feels_taps: boolean }) {
  /** Whether the tap has last told that the element is pressed. */
  const gestureWasInView = useSharedValue(false);
  // For the UI thread. Most elements feel no finger, and have none.
  const view = useAnimatedRef<HostInstance>();
  const shown = useRef({ instance, gestureCallback });
  useLayoutEffect(() => {
    view(viewRef.current);
    shown.current = { instance, gestureCallback };
    if (feels_taps) claim_taps(viewRef.current);
  });

  // A row of a list that is given another cell keeps its recognisers: they cost more than the row.
  const element = instance.element.stored_node;
  const gesture = useMemo(() => {
    /** What the finger went down on. */
    let touched: (typeof shown.current & { target: Target }) | undefined;
    const set_pressed = (is_pressed: boolean) => touched?.instance.state('is_pressed', is_pressed);
    const touch = () => {
      touched = { ...shown.current, target: target_of(shown.current.instance) };
      set_pressed(true);
    };
    /** Nothing once its row shows another thing, which the finger doesn't mean. */
    const still_touched = () =>
      touched && is_same_target(touched.target, target_of(touched.instance)) ? touched : undefined;

    const hold_times: number[] = [];
    const presses = workflows_of(element, 'ElementPressed').map((workflow) => {
      const hold_time = workflow.get_static_property('min_duration') ?? HOLD_TIME;
      hold_times.push(hold_time);
      return Gesture.LongPress()
        .runOnJS(true)
        .minDuration(hold_time)
        .onBegin(() => touch())
        .onStart(() => {
          const held = still_touched();
          if (!held) return;
          run_element_workflow_if_debugger_allow(held.instance, 'ElementPressed', undefined, [
            workflow,
          ])?.then(
            () => held.gestureCallback?.('press'),
            // The runner has told of it.
            () => {},
          );
        })
        .onFinalize(() => set_pressed(false));
    });
    const held = Gesture.Simultaneous(...presses);
    if (!feels_taps) return held;

    const workflows = workflows_of(element, 'ButtonClicked');
    const answer_tap = (x: number, y: number, pointer: PointerType) => {
      const tapped = still_touched();
      if (!tapped) return;
      const { instance, gestureCallback, target } = tapped;
      // A key or a screen reader presses at no place.
      const has_place = pointer !== PointerType.KEY && pointer !== PointerType.OTHER;
      if (has_place && is_repeated_elsewhere(target, x, y)) return;
      if (workflows.length) {
        run_element_workflow_if_debugger_allow(instance, 'ButtonClicked', undefined, workflows);
      }
      gestureCallback?.('tap');
    };
    const has_presses = presses.length > 0;
    const turn = (is_in_view: boolean) => {
      'worklet';
      gestureWasInView.set(is_in_view);
      scheduleOnRN(set_pressed, is_in_view);
    };
    const tap = Gesture.Tap()
      .maxDuration(Math.min(NO_LIMIT, ...hold_times))
      .shouldCancelWhenOutside(false)
      .onBegin(() => {
        'worklet';
        gestureWasInView.set(true);
        scheduleOnRN(touch);
      })
      .onTouchesMove((event) => {
        'worklet';
        const [touch] = event.changedTouches;
        if (event.state !== State.BEGAN || !touch) return;
        const is_in_view = is_inside(view, touch.absoluteX, touch.absoluteY);
        if (is_in_view !== undefined && is_in_view !== gestureWasInView.get()) turn(is_in_view);
      })
      .onStart((event) => {
        'worklet';
        const { absoluteX, absoluteY, pointerType } = event;
        if (is_inside(view, absoluteX, absoluteY)) {
          scheduleOnRN(answer_tap, absoluteX, absoluteY, pointerType);
        }
      })
      .onFinalize(() => {
        'worklet';
        // Else the end of the press tells it.
        if (!has_presses) turn(false);
      });
    return has_presses ? Gesture.Exclusive(held, tap) : tap;
  }, [element, view, feels_taps, gestureWasInView]);

  return (
    // In a browser a finger scrolls what it touches only where it is told that it may.
    <GestureDetector gesture={gesture} touchAction="auto">
      {children as React.ReactElement}
    </GestureDetector>
  );
}

/** Nothing while the view can't be measured. */
function is_inside(view: AnimatedRef<HostInstance>, x: number, y: number): boolean | undefined {
  'worklet';
  const frame = measure(view);
  if (!frame) return undefined;
  const { pageX, pageY, width, height } = frame;
  return x > pageX && x < pageX + width && y > pageY && y < pageY + height;
}

type MobileDebugger = NonNullable<WorkflowEngine['debugger']>;

/** Lets somebody who debugs the app pick the element. */
export function DebuggerWrapper({
  instance,
  viewRef,
  mobileDebugger,
  children,
}: Omit<Props, keyof GestureProps> & { mobileDebugger: MobileDebugger }) {
  useEffect(() => {
    const view = viewRef.current as Partial<HTMLElement> | null;
    if (!view) return undefined;
    view.onclick = () => mobileDebugger.onInspectorClick?.(instance);
    view.onmouseenter = () => mobileDebugger.onInspectorHover?.(instance);
    view.onmouseleave = () => mobileDebugger.leftElement?.(instance);
    return () => {
      view.onclick = view.onmouseenter = view.onmouseleave = null;
    };
  });
  return children;
}
