import {
  type ComponentType,
  createContext,
  createElement,
  type ReactNode,
  type RefObject,
  use,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react';
import {
  findNodeHandle,
  type HostInstance,
  NativeEventEmitter,
  TextInput,
  type TurboModule,
  TurboModuleRegistry,
  type ViewProps,
} from 'react-native';
import { useEvent } from 'react-native-reanimated';

export interface KeyboardMove {
  /** Where it goes, in points; 0 when it goes away. */
  height: number;
  /** Milliseconds. */
  duration: number;
}

interface KeyboardViewProps extends ViewProps {
  ref: RefObject<HostInstance | null>;
  enabled: boolean;
  statusBarTranslucent: boolean;
  navigationBarTranslucent: boolean;
  preserveEdgeToEdge: boolean;
}

/** What the device tells of its keyboard, it tells of this view. */
const KeyboardViewContext = createContext<RefObject<HostInstance | null>>({ current: null });

const fills = { flex: 1 };

interface KeyboardModule extends TurboModule {
  preload(): void;
  addListener(event: string): void;
  removeListeners(count: number): void;
}
interface DeviceModule extends TurboModule {
  getConstants(): { isEdgeToEdge?: boolean };
}

/** Of the keyboard, in points, as its moves tell it. */
let shown_height = 0;

/** The device tells only some of these when a dialog or the share sheet takes the keyboard away. */
const NEWS = ['keyboardWillShow', 'keyboardDidShow', 'keyboardWillHide', 'keyboardDidHide'];

/** A field of the first view may be typed into before anything can follow the keyboard. */
function remember_height(device: KeyboardModule): () => void {
  const events = new NativeEventEmitter(device);
  const heard = NEWS.map((name) =>
    events.addListener(`KeyboardController::${name}`, (move) => {
      shown_height = (move as KeyboardMove).height;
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
  const view = useRef<HostInstance>(null);
  // A field that has the focus from the start brings the keyboard up at once.
  useLayoutEffect(() => {
    // The device's view finds it there when the keyboard has moved.
    const device = TurboModuleRegistry.get<KeyboardModule>('KeyboardController');
    device?.preload();
    return device ? remember_height(device) : undefined;
  }, []);
  const KeyboardView: ComponentType<KeyboardViewProps> =
    require('react-native-keyboard-controller/src/specs/KeyboardControllerViewNativeComponent').default;
  const device = TurboModuleRegistry.get<DeviceModule>('DeviceInfo');
  const reaches_under_bars = device?.getConstants().isEdgeToEdge === true;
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
    createElement(KeyboardView, props, children),
  );
}

const EVENTS = ['onKeyboardMoveStart', 'onKeyboardMoveEnd'];

/** What the animations' library hands a view for its events. */
interface EventHolder {
  workletEventHandler: Record<'registerForEvents' | 'unregisterFromEvents', (view: number) => void>;
}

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
  ) as unknown as EventHolder;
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
