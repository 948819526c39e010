import {
  type Component,
  createContext,
  createElement,
  type ReactNode,
  type RefObject,
  use,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react';
import { DeviceInfo, findNodeHandle, type HostInstance, TextInput } from 'react-native';
import type { KeyboardControllerProps, NativeEvent } from 'react-native-keyboard-controller';
import type * as bindings from 'react-native-keyboard-controller/lib/typescript/bindings.native';
import { useEvent } from 'react-native-reanimated';
import type { EventHandlerInternal } from 'react-native-reanimated/lib/typescript/hook/useEvent';

/** Where it goes, in points, and in how many milliseconds. Its height is 0 when it goes away. */
export type KeyboardMove = Pick<NativeEvent, 'height' | 'duration'>;

type KeyboardView = Component<KeyboardControllerProps>;
/** What the device tells of its keyboard, it tells of this view. */
const KeyboardViewContext = createContext<RefObject<KeyboardView | null>>({ current: null });

const fills = { flex: 1 };

/** What the library's own provider stands on. */
const device = (): typeof bindings => require('react-native-keyboard-controller/src/bindings');

/** Of the keyboard, in points, as its moves tell it. */
let shown_height = 0;

/** The device tells only some of these when a dialog or the share sheet takes the keyboard away. */
const NEWS = [
  'keyboardWillShow',
  'keyboardDidShow',
  'keyboardWillHide',
  'keyboardDidHide',
] as const;

/** A field of the first view may be typed into before anything can follow the keyboard. */
function remember_height(): () => void {
  const heard = NEWS.map((name) =>
    device().KeyboardEvents.addListener(name, ({ height }) => {
      shown_height = height;
    }),
  );
  return () => {
    for (const each of heard) each.remove();
  };
}

/**
 * Goes around everything that follows the keyboard. The library's own provider counts each move of the
 * keyboard for animations, of which the library has two kinds: a first view without a field would wait for
 * both.
 */
export function KeyboardProvider({ children }: { children: ReactNode }) {
  const view = useRef<KeyboardView>(null);
  // A field that has the focus from the start brings the keyboard up at once.
  useLayoutEffect(() => {
    // The device's view finds it there when the keyboard has moved.
    device().KeyboardControllerNative.preload();
    return remember_height();
  }, []);
  const reaches_under_bars = DeviceInfo.getConstants().isEdgeToEdge === true;
  const props = {
    ref: view,
    enabled: true,
    statusBarTranslucent: reaches_under_bars,
    navigationBarTranslucent: reaches_under_bars,
    preserveEdgeToEdge: reaches_under_bars,
    style: fills,
  };
  return createElement(
    KeyboardViewContext,
    { value: view },
    createElement(device().KeyboardControllerView, props, children),
  );
}

const EVENTS = [
  'onKeyboardMoveStart',
  'onKeyboardMoveEnd',
] satisfies (keyof KeyboardControllerProps)[];

/** Tells of each move as it begins, and of where it ended. The function is a worklet. */
export function useKeyboardMoves(hear: (move: KeyboardMove) => void): void {
  const view = use(KeyboardViewContext);
  const heard = useRef(hear);
  const { workletEventHandler: events } = useEvent<KeyboardMove>(
    (move) => {
      'worklet';
      hear(move);
    },
    EVENTS,
    heard.current !== hear,
  ) as unknown as EventHandlerInternal<KeyboardMove>;
  heard.current = hear;
  useEffect(() => {
    const handle = findNodeHandle(view.current);
    if (handle == null) return undefined;
    events.registerForEvents(handle);
    // It may have come up while nobody followed it.
    if (shown_height) hear({ height: shown_height, duration: 0 });
    return () => events.unregisterFromEvents(handle);
  }, [events, view]);
}

/** The field that somebody types into. */
export const focused_field = (): HostInstance | undefined =>
  TextInput.State.currentlyFocusedInput() ?? undefined;
