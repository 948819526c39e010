/*
 * Plays the UI thread in a second node:vm context beside the app's engine. What crosses between
 * the two is wrapped as a Sent, which builds the value anew in the engine that asks for it;
 * scheduled calls wait for setImmediate, while runOnUISync runs at once. Whatever the app draws
 * passes through completeRoot, is remembered, and reaches the screen with the movements laid over
 * it. Updates from the UI engine show that same tree again. They are kept by tag until
 * getSettledUpdates has handed them to the app.
 */
import { createContext, runInContext } from 'node:vm';
import flags from 'react-native-reanimated/src/featureFlags/staticFlags.json' with { type: 'json' };
import type { AuthorValue } from '../src/lang/contracts/values.ts';
import type { Drawn } from './phone_layout.ts';

/** A thread's engine. */
type Engine = Record<string, AuthorValue>;

/** A value on its way to another engine, which makes its own of it. */
class Sent {
  readonly __serializableRef = true;
  to: (engine: Engine) => AuthorValue;

  /**
   * With is_made_once each engine gets one result and keeps it, so that functions and shared
   * values stay identical however often they cross. Otherwise every call of `to` builds a new one.
   */
  constructor(make: (engine: Engine) => AuthorValue, is_made_once = false) {
    const made = new Map<Engine, AuthorValue>();
    this.to = (engine) => {
      if (!is_made_once) return make(engine);
      // Asks with `has`, since a result of undefined is also kept and must not be made again.
      if (!made.has(engine)) made.set(engine, make(engine));
      return made.get(engine);
    };
  }
}

const as_it_is = (value: unknown) => new Sent(() => value);

/**
 * Milliseconds between frames, so at most 1000 / 16 = 62.5 of them in a second.
 */
const FRAME = 16;
const UI_THREAD = 2;
/** A view that hasn't moved for so long has come to rest, in milliseconds. */
const REST = 1000;

/**
 * The props of all updates so far, merged, with the time of the last one. `is_told` marks that the
 * app has been given them, after which the next call of getSettledUpdates drops the entry.
 */
interface Moved {
  props: Record<string, AuthorValue>;
  time: number;
  is_told: boolean;
}

/**
 * The thread of a phone on which things move, with an engine of its own: what the app hands over has to bring
 * along all that it needs.
 */
export class Movements {
  /** What views have been moved to, by their tags, until the app draws them so. */
  private readonly moved = new Map<number, Moved>();
  is_on = true;
  private readonly app: Engine;
  private readonly ui: Engine;
  /** What the app has drawn last, and where. */
  private drawn: [root: number, views: Drawn[]] = [0, []];
  private readonly show: (root: number, views: Drawn[]) => void;
  private readonly report: (fault: string) => void;
  /**
   * From the function that the UI engine holds to the app's own one behind it. Filled when a
   * function crosses over, and read by scheduleOnRN.
   */
  private readonly functions = new Map<unknown, (...args: unknown[]) => void>();
  private readonly handlers = new Map<number, [string, number, Sent]>();

  /** All that the app draws goes by here, to the screen. */
  constructor(app: Engine, report: (fault: string) => void) {
    // This has to be a node:vm context already, because `make` runs code in it.
    this.app = app;
    const renderer = app.nativeFabricUIManager;
    // Taken before completeRoot is replaced: show_moved would otherwise call itself without end.
    this.show = renderer.completeRoot;
    renderer.completeRoot = (...drawn: Movements['drawn']) => {
      this.drawn = drawn;
      this.show_moved();
    };
    this.report = report;
    const senders = this.senders();
    this.ui = {
      __RUNTIME_KIND: UI_THREAD,
      __RUNTIME_NAME: 'UI',
      _WORKLETS_BUNDLE_MODE_ENABLED: false,
      __customSerializationRegistry: [],
      __workletsModuleProxy: {
        ...senders,
        // The app's function runs later, not inside the UI engine's call, and its arguments are
        // rebuilt for the app first. A function that never crossed over is passed by silently.
        scheduleOnRN: (run: unknown, args?: Sent) =>
          setImmediate(() => this.functions.get(run)?.(...(args?.to(this.app) ?? []))),
        reportFatalErrorOnJS: (message: string) => this.report(message),
        createSerializableLEGACY: (value: AuthorValue) =>
          typeof value === 'object' && value
            ? senders.createSerializableObject(value)
            : as_it_is(value),
      },
      ...Object.fromEntries(Object.entries(senders).map(([name, send]) => [`_${name}`, send])),
      HermesInternal: { enqueueJob: queueMicrotask },
      performance,
      __drainMicrotasks() {},
      // An animation asks for its next frame while it draws one. Once is_on is false the waiting
      // frame is skipped, nothing asks again, and the loop ends.
      __nativeRequestAnimationFrame: (draw: (time: number) => void) =>
        void setTimeout(() => this.is_on && this.run(() => draw(performance.now())), FRAME),
      _getAnimationTimestamp: () => performance.now(),
      _toString: String,
      _maybeFlushUIUpdatesQueue() {},
      _updateProps: (views: { shadowNodeWrapper: Drawn; updates: Moved['props'] }[]) => {
        for (const { shadowNodeWrapper, updates } of views) {
          // Later updates add to earlier ones: after { opacity: 0.5 } and then { width: 10 } both
          // hold. The new entry also starts the wait for rest afresh, even if the app had been
          // told already.
          const props = { ...this.moved.get(shadowNodeWrapper.tag)?.props, ...updates };
          this.moved.set(shadowNodeWrapper.tag, { props, time: performance.now(), is_told: false });
        }
        this.show_moved();
      },
    };
    // Code in this engine looks for its global object under this name. The context is made of this
    // very object, so comparing an engine with this.ui keeps working.
    this.ui.global = this.ui;
    createContext(this.ui);
  }

  private show_moved(): void {
    const [root, views] = this.drawn;
    this.show(root, views.map(this.as_moved));
  }

  /**
   * Copies the tree instead of changing it, so the app's own views keep the props that it gave
   * them. A movement wins: drawn with opacity 1 and moved to 0.5, the view shows 0.5. An arrow
   * function, because it is handed to `map` bare.
   */
  private as_moved = (drawn: Drawn): Drawn => ({
    ...drawn,
    props: { ...drawn.props, ...this.moved.get(drawn.tag)?.props },
    children: drawn.children.map(this.as_moved),
  });

  /** The native modules with which the libraries begin. */
  modules(): Record<string, AuthorValue> {
    return {
      WorkletsModule: {
        installTurboModule: () => {
          this.app.__workletsModuleProxy = this.worklets();
          return true;
        },
        start: () => true,
      },
      ReanimatedModule: {
        installTurboModule: () => {
          this.app.__reanimatedModuleProxy = this.animations();
          return true;
        },
      },
    };
  }

  /** Tells who follows this event of the view, on this thread. */
  tell(view: number, event: string, payload: object): void {
    // Goes through a copy, as a handler may add or remove handlers while it runs. The event's name
    // joins tag and name: view 7 and 'onScroll' give '7onScroll'.
    for (const [name, tag, handler] of [...this.handlers.values()]) {
      if (name !== event || tag !== view) continue;
      this.run(() =>
        handler.to(this.ui)(performance.now(), { ...payload, eventName: `${tag}${name}` }),
      );
    }
  }

  /**
   * Work often starts from a timer, where an error that nobody catches would end the process. What
   * is thrown needn't be an Error, so without a stack the thing itself is reported.
   */
  private run(work: () => void): void {
    try {
      work();
    } catch (failure) {
      this.report(`${(failure as Error)?.stack ?? failure}`);
    }
  }

  /**
   * Takes the source of a function and calls it inside the engine. The result thus has that
   * engine's own prototypes, without which `instanceof Array` would fail there.
   */
  private make = (engine: Engine, code: string) => runInContext(code, engine)();

  private senders() {
    const members_of = (members: Record<string, Sent>, engine: Engine, into: AuthorValue) => {
      for (const [name, member] of Object.entries(members)) into[name] = member.to(engine);
      return into;
    };
    return {
      createSerializableString: as_it_is,
      createSerializableNumber: as_it_is,
      createSerializableBoolean: as_it_is,
      createSerializableBigInt: as_it_is,
      createSerializableUndefined: () => as_it_is(undefined),
      createSerializableNull: () => as_it_is(null),
      createSerializableHostObject: as_it_is,
      createSerializableSynchronizable: (value: Sent) => value,
      createSerializableArray: (members: (Sent | undefined)[], is_kept?: boolean) =>
        new Sent((engine) => {
          // Members are carried over one by one, each making its own value for this engine; a
          // missing one stays undefined and keeps its place.
          const list = this.make(engine, '() => []');
          for (const member of members) list.push(member?.to(engine));
          return list;
        }, is_kept),
      createSerializableObject: (members: Record<string, Sent>, is_kept?: boolean) =>
        new Sent((engine) => members_of(members, engine, this.make(engine, '() => ({})')), is_kept),
      createSerializableMap: (keys: Sent[], values: Sent[]) =>
        new Sent((engine) => {
          const map = this.make(engine, '() => new Map()');
          for (const [at, key] of keys.entries()) map.set(key.to(engine), values[at]?.to(engine));
          return map;
        }),
      createSerializableSet: (values: Sent[]) =>
        new Sent((engine) => {
          const set = this.make(engine, '() => new Set()');
          for (const value of values) set.add(value.to(engine));
          return set;
        }),
      createSerializableError: (_name: string, message: string) => as_it_is(new Error(message)),
      createSerializableRegExp: (pattern: string, flags: string) =>
        new Sent((engine) =>
          this.make(engine, `() => new RegExp(${JSON.stringify(pattern)}, '${flags}')`),
        ),
      // The app gets its own function back. The UI engine gets a remote one, labelled with the
      // name and the first 200 characters of the source, and it is noted so that scheduleOnRN
      // finds the way back. Made once, so that it stays the same function there.
      createSerializableNonWorkletFunction: (run: (...args: unknown[]) => void) =>
        new Sent((engine) => {
          if (engine === this.app) return run;
          const found = engine.__remoteFunctionUnpacker(`${run.name} ${String(run).slice(0, 200)}`);
          this.functions.set(found, run);
          return found;
        }, true),
      // The members, code and closure alike, are rebuilt first, and the engine's unpacker then
      // makes a function of them. The unpackers must therefore be loaded before a worklet crosses.
      createSerializableWorklet: (members: Record<string, Sent>) =>
        new Sent(
          (engine) =>
            engine.__valueUnpacker(members_of(members, engine, this.make(engine, '() => ({})'))),
          true,
        ),
    };
  }

  private worklets(): AuthorValue {
    // Both engines' proxies read and write this one map, so a value set on one side is seen at
    // once on the other. The contexts share a single thread, which is why locking does nothing.
    const held = new Map<unknown, AuthorValue>();
    const synchronized = {
      synchronizableGetDirty: (ref: unknown) => held.get(ref),
      synchronizableGetBlocking: (ref: unknown) => held.get(ref),
      synchronizableSetDirty: (ref: unknown, value: unknown) => void held.set(ref, value),
      synchronizableSetBlocking: (ref: unknown, value: unknown) => void held.set(ref, value),
      synchronizableLock() {},
      synchronizableUnlock() {},
    };
    const proxy = this.ui.__workletsModuleProxy;
    Object.assign(proxy, synchronized);
    return {
      ...this.senders(),
      ...synchronized,
      loadUnpackersWithCode: (...parts: string[]) => {
        // The parts come in threes, of which only the first is code: of six parts, 0 and 3 are
        // run. The brackets make a function's source an expression that can be called.
        for (let at = 0; at < parts.length; at += 3) {
          runInContext(`(${parts[at]})`, this.ui).call({ __closure: [] });
        }
      },
      createSynchronizable: (value: unknown, is_fixed: boolean) => {
        const ref = new Sent((engine) =>
          engine === this.app ? ref : engine.__synchronizableUnpacker(ref, is_fixed),
        );
        held.set(ref, value);
        return ref;
      },
      // The value lives in the UI engine; the app only holds the reference. Made once, or each
      // crossing would begin again from the first value and lose what was set since.
      createShareable: (_engine: number, first: Sent, _now: boolean, decorate: Sent) => {
        const ref: Sent = new Sent(
          (engine) =>
            engine === this.ui
              ? engine.__shareableHostUnpacker(first.to(engine), decorate.to(engine))
              : ref,
          true,
        );
        return ref;
      },
      scheduleOnUI: (runs: Sent, args: Sent) =>
        setImmediate(() => {
          const all_args = args.to(this.ui);
          runs.to(this.ui).forEach((run: (...args: unknown[]) => void, at: number) => {
            // Function and arguments belong together by their place in the two lists. Each runs by
            // itself, so one that fails is reported and the others still run.
            this.run(() => run(...all_args[at]));
          });
        }),
      runOnUISync: (run: Sent) => run.to(this.ui)()?.to(this.app),
      registerCustomSerializable() {},
      getStaticFeatureFlag: () => false,
      setDynamicFeatureFlag() {},
      getUIRuntimeHolder: () => ({}),
      getUISchedulerHolder: () => ({}),
    };
  }

  private animations(): AuthorValue {
    let last = 0;
    const known: AuthorValue = {
      getStaticFeatureFlag: (name: keyof typeof flags) => flags[name],
      registerEventHandler: (handler: Sent, name: string, view: number) => {
        last += 1;
        this.handlers.set(last, [name, view, handler]);
        return last;
      },
      unregisterEventHandler: (id: number) => void this.handlers.delete(id),
      // A view at rest is reported in one call and forgotten in the next. Moved last at 0, it is
      // told at 1001, not yet at 1000, and dropped by the call after that unless it has moved
      // again.
      getSettledUpdates: () => {
        const settled = [];
        for (const [viewTag, one] of this.moved) {
          if (one.is_told) this.moved.delete(viewTag);
          else if (performance.now() - one.time > REST) {
            one.is_told = true;
            settled.push({ viewTag, styleProps: { ...one.props } });
          }
        }
        return settled;
      },
    };
    // Names that aren't known yield a function that does nothing, so the library can call whatever
    // else it expects of the module.
    return new Proxy(known, { get: (_, name) => known[name as string] ?? (() => undefined) });
  }
}
