import { createContext, runInContext } from 'node:vm';
import nitro from 'react-native-nitro-modules/package.json' with { type: 'json' };
import type { AuthorValue } from '../src/lang/contracts/values.ts';
import type { StartProperties } from '../src/mobile/App.tsx';
import { Device } from './phone_device.ts';
import { Fingers } from './phone_fingers.ts';
import { type Drawn, type Frame, lay_out, what_sticks_out } from './phone_layout.ts';
import { Movements } from './phone_movements.ts';
import { networking } from './phone_network.ts';
import { text_of } from './phone_text.ts';

export interface Phone {
  /** The name of the view that has the focus. */
  view(): string | undefined;
  /** As a workflow of the focused view does. */
  open_view(name: string): void;
  /** Every text that was drawn. */
  texts: string[];
  /** Moves the keyboard to this height, in points. */
  move_keyboard(height: number): void;
  /** Taps the text that is on the screen, with a finger. */
  tap(text: string): void;
  /** Presses it as Android's screen reader does: with a finger only where nothing can be clicked. */
  press(text: string): void;
  /** What was drawn last. */
  screen(): readonly Drawn[];
  /** Of what is on the screen, and under it: all that reaches sideways out of the view around it. */
  what_sticks_out(): string[];
  /** Where everything is that is drawn. */
  frames(): Map<Drawn, Frame>;
  /** The warnings and errors in the platform's log. */
  reports: string[];
  /** The services of the running app, as its console reaches them. */
  lib(): AuthorValue;
  /** The system drops the app's window and makes a new one, as it does when its user wants larger letters. */
  renew_window(): void;
  switch_off(): void;
}

/** Milliseconds. */
const FRAME = 16;
/** Of tasks: all others go first. */
const LOW = 4;

/**
 * Opens the app of a native bundle as a phone does: the platform's own JavaScript runs in it, on
 * native modules that know just enough for that. Without properties it is the example's app, as it
 * was built, on a phone without a network. An app that is opened again on the same device finds there
 * what it has left. Only on a device does anything move.
 */
export function open_on_phone(
  bundle: string,
  properties?: StartProperties,
  device?: Device,
): Phone {
  const texts: string[] = [];
  const reports: string[] = [];
  let screen: Drawn[] = [];
  let frames: Map<Drawn, Frame> | undefined;
  let frames_by_tag = new Map<number, Frame>();
  const laid_out = () => {
    if (!frames) {
      frames = lay_out(screen, size.width, size.height);
      frames_by_tag = new Map([...frames].map(([{ tag }, frame]) => [tag, frame]));
    }
    return frames;
  };
  const frame_of = ({ tag }: Drawn) => {
    laid_out();
    return frames_by_tag.get(tag);
  };

  let tell: (handle: unknown, event: string, payload: object) => void = () => {};
  const told = new Map<number, string>();
  /** Each view that wants to know hears where it is, whenever that has changed. */
  function tell_layouts(): void {
    for (const [around, frame] of laid_out()) {
      for (const { tag, handle, props } of around.children) {
        const own = props.onLayout && frames_by_tag.get(tag);
        if (!own) continue;
        const { width, height } = own;
        const layout = { x: own.left - frame.left, y: own.top - frame.top, width, height };
        const news = JSON.stringify(layout);
        if (told.get(tag) === news) continue;
        told.set(tag, news);
        tell(handle, 'topLayout', { layout, target: tag });
      }
    }
  }
  const timers = new Set<ReturnType<typeof setTimeout>>();
  let app_registry: () => AuthorValue = () => undefined;
  let is_on = true;
  /** Of what is on its way, an app that was closed hears nothing. */
  const emit = (event: string, args: unknown) =>
    is_on && (scope.__rctDeviceEventEmitter as AuthorValue).emit(event, args);
  const speed = device?.speed ?? 1;
  const scope: Record<string, AuthorValue> = {};
  /** What waits for the thread. A task that fails has the phone forget it all, and tell the app. */
  const queue = new Set<() => void>();
  const run_task = (run: () => void) => {
    try {
      run();
    } catch (failure) {
      queue.clear();
      scope.ErrorUtils.reportFatalError(failure);
    }
  };
  const report = (fault: string) => void reports.push(fault);
  const fingers = new Fingers(emit, report);

  const members: Record<string, AuthorValue> = {
    NativeDOMCxx: {
      getBoundingClientRect(node: Drawn) {
        const { left = 0, top = 0, width = 0, height = 0 } = frame_of(node) ?? {};
        return [left, top, width, height];
      },
      measureLayout(
        node: Drawn,
        from: Drawn,
        _fail: unknown,
        succeed: (...frame: number[]) => void,
      ) {
        const [frame, start] = [node, from].map(frame_of);
        if (!frame || !start) return;
        succeed(frame.left - start.left, frame.top - start.top, frame.width, frame.height);
      },
    },
    NativePerformanceCxx: { now: () => performance.now() },
    NativeIdleCallbacksCxx: {
      /** Whatever waits already goes first, and so does what comes after each piece. */
      requestIdleCallback(run: (time: IdleDeadline) => void) {
        const timer = setTimeout(run, 1, { didTimeout: false, timeRemaining: () => 0 });
        timers.add(timer);
        return timer;
      },
      cancelIdleCallback: clearTimeout,
    },
    RNCNetInfo: {
      getCurrentState: async () => ({ type: 'wifi', isConnected: !!properties, details: {} }),
    },
    Networking: networking(emit),
    RNGestureHandlerModule: fingers.module(),
    ...device?.modules(emit),
  };
  /** Libraries tell the app's own records from others. */
  const own = (constants: unknown) => runInContext(`(${JSON.stringify(constants)})`, scope);
  const modules = (name: string) =>
    native_module(name, { getConstants: () => own(constants[name] ?? {}), ...members[name] });

  Object.assign(scope, {
    performance,
    console,
    queueMicrotask,
    TextEncoder,
    TextDecoder,
    atob,
    btoa,
    setTimeout: (run: (...args: unknown[]) => void, milliseconds = 0, ...args: unknown[]) => {
      const timer = setTimeout(() => run_task(() => run(...args)), milliseconds / speed);
      timers.add(timer);
      return timer;
    },
    requestAnimationFrame: (draw: (time: number) => void) => {
      const timer = setTimeout(() => draw(performance.now()), FRAME);
      timers.add(timer);
      return timer;
    },
    cancelAnimationFrame: clearTimeout,
    setInterval: (run: () => void, milliseconds = 0, ...args: []) => {
      const timer = setInterval(run, milliseconds / speed, ...args);
      timers.add(timer);
      return timer;
    },
    clearTimeout,
    clearInterval,
    RN$Bridgeless: true,
    __nativeComponentRegistry__hasComponent: () => true,
    example_start_properties: properties,
    RN$registerCallableModule(name: string, get: () => AuthorValue) {
      if (name === 'AppRegistry') app_registry = get;
    },
    __turboModuleProxy: modules,
    nativeModuleProxy: new Proxy({}, { get: (_, name) => modules(String(name)) }),
    nativeLoggingHook(message: string, level: number) {
      if (level > 1) reports.push(message);
    },
    nativeRuntimeScheduler: {
      unstable_now: () => performance.now(),
      unstable_shouldYield: () => false,
      unstable_getCurrentPriorityLevel: () => 3,
      unstable_requestPaint() {},
      unstable_LowPriority: LOW,
      unstable_scheduleCallback(priority: number, work: () => void) {
        const begin = () => queue.delete(begin) && run_task(work);
        queue.add(begin);
        return priority === LOW ? setTimeout(begin, 1) : setImmediate(begin);
      },
      unstable_cancelCallback: clearImmediate,
    },
    nativeFabricUIManager: completed(
      {
        registerEventHandler(handler: typeof tell) {
          tell = handler;
        },
        createNode(
          tag: number,
          view: string,
          _root: number,
          props: Drawn['props'],
          handle: unknown,
        ): Drawn {
          if (props?.text) texts.push(props.text);
          return {
            tag,
            handle,
            view,
            props: { ...props },
            children: [],
            REANIMATED_MAGIC_KEY: true,
          };
        },
        cloneNodeWithNewProps: (node: Drawn, props: Drawn['props']) => ({
          ...node,
          props: { ...node.props, ...props },
        }),
        // The new children are appended.
        cloneNodeWithNewChildren: (node: Drawn) => ({ ...node, children: [] }),
        cloneNodeWithNewChildrenAndProps: (node: Drawn, props: Drawn['props']) => ({
          ...node,
          props: { ...node.props, ...props },
          children: [],
        }),
        appendChild: (node: Drawn, child: Drawn) => node.children.push(child),
        createChildSet: () => [],
        appendChildToSet: (set: Drawn[], child: Drawn) => set.push(child),
        completeRoot(_root: number, drawn: Drawn[]) {
          screen = drawn;
          frames = undefined;
          setImmediate(tell_layouts);
        },
      },
      () => () => ({}),
    ),
    NitroModulesProxy: {
      version: nitro.version,
      createHybridObject: () => key_value_stores(device),
    },
    expo: {
      EventEmitter: Emitter,
      NativeModule: Emitter,
      SharedObject: Emitter,
      SharedRef: Emitter,
      getViewConfig: () => ({ validAttributes: {}, directEventTypes: {} }),
      modules: new Proxy({}, { get: (_, name) => expo_module(String(name)) }),
    },
  });
  const movements = device && new Movements(scope, report);
  if (movements) Object.assign(members, movements.modules());
  else
    Object.assign(scope, {
      __workletsModuleProxy: anything(),
      __reanimatedModuleProxy: anything(),
    });
  scope.global = scope;
  createContext(scope);
  runInContext(bundle, scope);
  if (reports.length > 0) throw new Error(`The app does not start: ${reports.join('\n')}`);
  let window = 0;
  const open_window = () => {
    window += 1;
    app_registry().runApplication('main', { rootTag: window, initialProps: {}, fabric: true });
  };
  open_window();

  const find = (text: string) => {
    const found = views_around(text, screen);
    if (!found) throw new Error(`No "${text}" on the screen`);
    return found;
  };
  const focused = () => runInContext('globalThis.Lib?.()?.native_bridge.currentView', scope);
  return {
    view: () => focused()?.element.name(),
    open_view: (name) => focused().message('push_page', name),
    texts,
    move_keyboard(height) {
      const [view] = [...laid_out().keys()].filter(({ view }) => view === 'KeyboardControllerView');
      if (view) movements?.tell(view.tag, 'onKeyboardMoveStart', { height, duration: FRAME });
    },
    tap: (text) => fingers.tap(find(text)),
    press(text) {
      const views = find(text);
      const view = views.find(({ props }) => props.focusable);
      if (view) tell(view.handle, 'topClick', { target: view.tag });
      else fingers.tap(views);
    },
    screen: () => screen,
    what_sticks_out: () => what_sticks_out(laid_out()),
    frames: () => laid_out(),
    reports,
    lib: () => runInContext('globalThis.Lib?.()', scope),
    renew_window() {
      (scope.RN$stopSurface as (window: number) => void)(window);
      screen = [];
      frames = undefined;
      open_window();
    },
    switch_off() {
      is_on = false;
      if (movements) movements.is_on = false;
      timers.forEach(clearTimeout);
    },
  };
}

/** The last view that shows the text, then the one around it, and so on. */
function views_around(text: string, views: readonly Drawn[]): Drawn[] | undefined {
  for (const view of views.toReversed()) {
    const inside = views_around(text, view.children);
    if (inside) return [...inside, view];
    if (view.view === 'RCTText' && text_of(view) === text) return [view];
  }
  return undefined;
}

/** The record, with what it lacks made when it is asked for. */
const completed = (known: AuthorValue, make: (name: string) => AuthorValue): AuthorValue =>
  new Proxy(known, {
    get(_, name) {
      if (!(name in known) && typeof name === 'string' && name !== 'then') known[name] = make(name);
      return known[name];
    },
  });

/** Answers every question with more of the same. */
const anything = (): AuthorValue => completed(() => anything(), anything);

const nothing_found = () => async () => null;

class Emitter {
  addListener() {
    return { remove() {} };
  }
}

/** What the example's host has no module for. */
const missing = /Updates|DevLauncher|ExpoGo|KestroModule|AppHandler/;

/** What the phone's own bars cover. */
export const safe_area = { top: 47, right: 0, bottom: 34, left: 0 };

const size = { width: 390, height: 844, scale: 2, fontScale: 1 };
const constants: Record<string, unknown> = {
  PlatformConstants: { reactNativeVersion: { major: 0, minor: 0, patch: 0 } },
  DeviceInfo: { Dimensions: { window: size, screen: size } },
  RNCSafeAreaContext: {
    initialWindowMetrics: {
      frame: { x: 0, y: 0, ...size },
      insets: safe_area,
    },
  },
};

function native_module(name: string, members: AuthorValue): AuthorValue {
  if (missing.test(name)) return null;
  if (name === 'NativeMicrotasksCxx') return { queueMicrotask };
  if (name === 'NativeReactNativeFeatureFlagsCxx') return completed({}, () => () => false);
  return completed(members, nothing_found);
}

class NoFile extends Emitter {
  exists = false;
  validatePath() {}
  /** Of a file that has come, as far as the app knows. */
  text = async () => '';
}
const expo_members: Record<string, AuthorValue> = {
  ExponentConstants: { manifest: undefined },
  FileSystem: {
    documentDirectory: 'file:///',
    FileSystemFile: NoFile,
    FileSystemDirectory: NoFile,
  },
  ExpoCrypto: {
    getRandomValues: (bytes: Uint8Array) => bytes.set(bytes.map(() => Math.random() * 256)),
  },
  ExpoLocalization: { getLocales: () => [{ languageTag: 'en-US', languageCode: 'en' }] },
  ExpoNotificationPermissionsModule: { getPermissionsAsync: async () => ({ granted: false }) },
};

const expo_module = (name: string): AuthorValue =>
  missing.test(name)
    ? undefined
    : completed(Object.assign(new Emitter(), expo_members[name]), (member) =>
        // Libraries build their own classes on those.
        /^[A-Z]/.test(member) ? Emitter : nothing_found(),
      );

/** What libraries make key-value stores with. Without a device these end with the app. */
function key_value_stores(device: Device = new Device()): AuthorValue {
  const createMMKV = ({ id }: { id: string }) => completed(device.open_store(id), nothing_found);
  return completed({ createMMKV }, nothing_found);
}
