import {
  cloneElement,
  type ReactElement,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
} from 'react';
import {
  type GestureResponderEvent,
  type HostInstance,
  Platform,
  type ViewProps,
} from 'react-native';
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
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { Lib } from '@/lib';
import { claim_taps } from '@/platform/finger_taps';
import type { Place } from '@/platform/gesture_device';
import { awaited_of, remembers } from './element_notes';
import { useWatcher } from './hooks/watchers';
import {
  type Recogniser as Gesture,
  NOT_AT_A_PLACE,
  type Recognisers,
  recognise,
} from './recognisers';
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

/**
 * Where nobody waits for a gesture, the touches go to what holds the element. Somebody may ask later whether it
 * is pressed: a recogniser that came only then would have all within it drawn anew.
 */
function with_gestures({ children, at, ...props }: Props): ReactNode {
  const { instance, gestureCallback, gestureType } = props;
  const { taps, presses, may_be_disabled } = awaited_of(instance.element);
  const feels_taps =
    taps || instance.is_asked('run_on_is_pressed') || (!!gestureCallback && gestureType === 'tap');
  if (!feels_taps && !presses && !remembers(instance.element)) return children;
  return (
    <Recogniser key={at} {...props} feels_taps={feels_taps}>
      {may_be_disabled ? <MayBeDisabled instance={instance}>{children}</MayBeDisabled> : children}
    </Recogniser>
  );
}

/** A screen reader tells when the element is disabled. */
function MayBeDisabled({ instance, children, ...given }: ViewProps & Pick<Props, 'instance'>) {
  const is_disabled = useWatcher(
    () => !!evaluate_property(instance, 'button_disabled'),
    [instance],
  );
  const view = children as ReactElement<ViewProps>;
  // Other views take no such name.
  const told = 'accessible' in view.props && { 'aria-disabled': is_disabled };
  return cloneElement(view, { ...given, ...told });
}

/** In milliseconds. */
const HOLD_TIME = 500;
const NO_LIMIT = 2 ** 31 - 1;
/** For what the view holds, and what holds it. */
const shares_finger = {
  // In a browser a finger scrolls what it touches only where it is told that it may.
  touchAction: 'auto',
  // Else an iPhone takes the finger from a text field in the view.
  cancelsTouchesInView: false,
} as const;

const follows_finger = { ...shares_finger, shouldCancelWhenOutside: false, needsPointerData: true };
const tap_within = (maxDurationMs: number): Gesture => ({
  kind: 'TapGestureHandler',
  settings: { ...follows_finger, maxDurationMs },
});
/** Of an element that is only asked whether it is pressed. The tap stays with what holds the element. */
const endless_press: Gesture = {
  kind: 'LongPressGestureHandler',
  settings: { ...follows_finger, minDurationMs: NO_LIMIT, maxDist: NO_LIMIT },
};

interface Gestures {
  recognisers: Recognisers;
  /** For who presses without a finger. */
  press: ((event: GestureResponderEvent) => void) | undefined;
}

/**
 * Android's screen reader and keyboards press only what has said that it can be clicked. Everywhere else they
 * touch the middle of the view.
 */
const pressed_by = (press: Gestures['press']): ViewProps | undefined =>
  press && Platform.OS === 'android' ? { focusable: true, onClick: press } : undefined;

function Recogniser({
  instance,
  viewRef,
  gestureCallback,
  feels_taps,
  children,
}: Props & { feels_taps: boolean }) {
  const shown = useRef({ instance, gestureCallback, viewRef });
  // A row of a list that is given another cell keeps its recognisers.
  const element = instance.element.stored_node;
  const answers_taps = !!gestureCallback || awaited_of(instance.element).taps;
  const gestures = useMemo(
    () => gestures_for(element, { feels_taps, answers_taps }, shown),
    [element, feels_taps, answers_taps],
  );

  const felt = useRef<{ view: HostInstance; gestures: Gestures; leave(): void }>(undefined);
  useLayoutEffect(() => {
    shown.current = { instance, gestureCallback, viewRef };
    const view = viewRef.current;
    if (feels_taps) claim_taps(view);
    if (felt.current?.view === view && felt.current?.gestures === gestures) return;
    felt.current?.leave();
    felt.current = view
      ? { view, gestures, leave: recognise(view, gestures.recognisers) }
      : undefined;
  });
  useLayoutEffect(
    () => () => {
      felt.current?.leave();
      felt.current = undefined;
    },
    [],
  );
  // A phone leaves views out that only hold others, and nobody could touch them.
  return cloneElement(children as ReactElement<ViewProps>, {
    collapsable: false,
    ...pressed_by(gestures.press),
  });
}

/** Who feels the finger now. */
interface Shown extends Pick<Props, 'instance' | 'gestureCallback' | 'viewRef'> {}

function gestures_for(
  element: GenericElement,
  { feels_taps, answers_taps }: Record<'feels_taps' | 'answers_taps', boolean>,
  shown: { readonly current: Shown },
): Gestures {
  /** What the finger went down on. */
  let touched: (Shown & { target: Target }) | undefined;
  /** Whether the tap has last told that the element is pressed. */
  let was_inside = false;
  const set_pressed = (is_pressed: boolean) => touched?.instance.state('is_pressed', is_pressed);
  const touch = () => {
    touched = { ...shown.current, target: target_of(shown.current.instance) };
    set_pressed(true);
  };
  /** Nothing once its row shows another thing, which the finger doesn't mean. */
  const still_touched = () =>
    touched && is_same_target(touched.target, target_of(touched.instance)) ? touched : undefined;

  const hold_times: number[] = [];
  const presses = workflows_of(element, 'ElementPressed').map((workflow): Gesture => {
    const hold_time = workflow.get_static_property('min_duration') ?? HOLD_TIME;
    hold_times.push(hold_time);
    return {
      kind: 'LongPressGestureHandler',
      settings: { ...shares_finger, shouldCancelWhenOutside: true, minDurationMs: hold_time },
      begins: touch,
      succeeds() {
        const held = still_touched();
        if (!held) return;
        run_element_workflow_if_debugger_allow(held.instance, 'ElementPressed', undefined, [
          workflow,
        ])?.then(
          () => held.gestureCallback?.('press'),
          // The runner has told of it.
          () => {},
        );
      },
      ends: () => set_pressed(false),
    };
  });
  if (!feels_taps) return { recognisers: [presses], press: undefined };

  const workflows = workflows_of(element, 'ButtonClicked');
  const turn = (is_inside: boolean) => {
    was_inside = is_inside;
    set_pressed(is_inside);
  };
  const answer = ({ instance, gestureCallback }: Shown) => {
    if (workflows.length) {
      run_element_workflow_if_debugger_allow(instance, 'ButtonClicked', undefined, workflows);
    }
    gestureCallback?.('tap');
  };
  const tap: Gesture = {
    ...(answers_taps ? tap_within(Math.min(NO_LIMIT, ...hold_times)) : endless_press),
    begins() {
      was_inside = true;
      touch();
    },
    moves(place) {
      const is_in_view = is_inside(shown.current.viewRef, place);
      if (is_in_view !== was_inside) turn(is_in_view);
    },
    succeeds(place, pointer) {
      if (!is_inside(shown.current.viewRef, place)) return;
      const tapped = still_touched();
      if (!tapped) return;
      const { absoluteX, absoluteY } = place;
      const has_place = !NOT_AT_A_PLACE.includes(pointer);
      if (has_place && is_repeated_elsewhere(tapped.target, absoluteX, absoluteY)) return;
      answer(tapped);
    },
    ends() {
      // Else the end of the press tells it.
      if (!presses.length) turn(false);
    },
  };
  return {
    recognisers: presses.length ? [presses, [tap]] : [[tap]],
    press: answers_taps
      ? ({ target, currentTarget }) => {
          // It is told of what the view holds, too.
          if (target === currentTarget) answer(shown.current);
        }
      : undefined,
  };
}

/**
 * By the place in the view: where that is on the screen React may not know, since a phone scrolls and moves
 * views by itself. What has no size yet was touched where it is.
 */
function is_inside({ current: view }: ViewRef, { x, y }: Place): boolean {
  const { offsetWidth: width = 0, offsetHeight: height = 0 } = view ?? {};
  return !width || !height || (x > 0 && x < width && y > 0 && y < height);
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
