/*
 * Drives the reactive core through boxes, watchers and effects, and checks what runs, in which
 * order, how often, and what is logged. A test changes a box, then either reads a watcher, which
 * brings it up to date on the spot, or lets the queue run under fake timers: flush for one round,
 * settle until nothing is left. The log mock and the queue are shared by the tests, so the hooks
 * clear the one and drain the other, and check that no computation is left as the current one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { register_logger } from '@/logger';
import { NotReadyError, UnexpectedError } from '@/u/shared/errors';
import { Autorun, autorun, Box, scheduled_key, Watcher, wait_for_updates } from './autorun';
import { batch, schedule } from './autorun_scheduler';
import type { Link } from './dependency';
import { ensure_ready, type Key, MakeKey, MakeKeyList, PromiseClass, WaitFor } from './k_async';
import { ReactiveGlobalState } from './reactive_state';

const log = vi.fn();
register_logger({ log });
/** What was logged at this level, text by text. */
const logged = (level: string) =>
  log.mock.calls.filter(([at]) => at === level).map(([, text]) => text);

beforeEach(() => {
  vi.useFakeTimers();
  log.mockClear();
});

// Settling comes first: a flush still pending would keep scheduled_key from being turned and would
// spill into the next test.
afterEach(async () => {
  await settle();
  expect(ReactiveGlobalState.CurrentAutoRun).toBe(null);
  expect(ReactiveGlobalState.CurrentNotReadyCatcher).toBe(null);
  expect(scheduled_key.is_turned()).toBe(true);
});

/** Lets the effect queue run until nothing is left. */
const settle = () => vi.runAllTimersAsync();
/** One flush. */
const flush = () => vi.advanceTimersToNextTimerAsync();

test('a change runs what depends on it once, sources first, and stops at what stays equal', async () => {
  const ran: string[] = [];
  const head = Box(1);
  const note = <T>(name: string, value: T) => {
    ran.push(name);
    return value;
  };
  const left = Watcher(() => note('left', head() + 1));
  const right = Watcher(() => note('right', head() * 2));
  const parity = Watcher(() => note('parity', head() % 2));
  autorun(() => note('sum', left.get() + right.get()));
  autorun(() => note('odd', parity.get()));
  expect(ran.splice(0)).toEqual(['left', 'right', 'sum', 'parity', 'odd']);

  // Two changes before a flush make one run, with the last value. Parity goes from 1 to 5 % 2 = 1,
  // which is equal, so 'odd' stays out of the list below.
  head(3);
  head(5);
  expect(ran).toEqual([]);
  await flush();
  expect(ran.splice(0)).toEqual(['left', 'right', 'parity', 'sum']);
  head(5);
  await settle();
  expect(ran).toEqual([]);
});

test('a read before the flush gives the new value, whatever lies between', async () => {
  const head = Box(0);
  const chain = [Watcher(() => head())];
  for (let depth = 1; depth < 10000; depth++) {
    const source = chain[depth - 1] as Autorun<number>;
    chain.push(Watcher(() => source.get() + 1));
    // Reading each watcher as soon as it is made keeps this first evaluation one level deep, since
    // its source already has a value.
    chain[depth]?.get();
  }
  const last = chain.at(-1) as Autorun<number>;
  head(1);
  expect(last.get()).toBe(10000);
  await settle();
  head(2);
  await settle();
  // The field is read rather than get(), which would pull: 2 + 9999 = 10001 must have got here
  // through the queue alone.
  expect(last.value).toBe(10001);
  expect(log).not.toHaveBeenCalled();
});

test('a first read too deep for the stack fails, and everything else lives on', async () => {
  let last = Watcher(() => 0);
  for (let depth = 0; depth < 100000; depth++) {
    const source = last;
    // No watcher is read while the chain is built, so the first get() nests through all of them.
    // Each level on the way out takes the failure as its own outcome and throws it again;
    // log_errors keeps every one of them from logging it.
    last = new Autorun(() => source.get() + 1, { watcher: true, log_errors: false });
  }
  expect(() => last.get()).toThrow();
  const box = Box(0);
  const seen: number[] = [];
  autorun(() => seen.push(box()));
  box(1);
  await settle();
  expect(seen).toEqual([0, 1]);
});

test('a run that reads the same again keeps its links, and lets go of what it no longer reads', async () => {
  const [choice, a, b] = [Box(true), Box('a'), Box('b')];
  const ran = vi.fn();
  const reader = autorun(() => {
    ran(choice() ? a() : b());
  });
  const links = (): Link[] => {
    const chain: Link[] = [];
    for (let link = reader.deps; link; link = link.nextDep) chain.push(link);
    return chain;
  };
  const before = links();
  a('A');
  await settle();
  // The links to choice and a must be the very same objects after the second run, not equal new
  // ones. Once choice is false the run reads b instead, so the later change of a causes no fourth
  // call.
  expect(links().map((link, at) => link === before[at])).toEqual([true, true]);
  choice(false);
  await settle();
  a('unread');
  await settle();
  expect(ran.mock.calls).toEqual([['a'], ['A'], ['b']]);
});

test('a reader of a value still loading runs again when it is there', async () => {
  const box = Box('', true);
  const watcher = Watcher(() => `${box()}!`);
  const seen: string[] = [];
  autorun(() => seen.push(watcher.get()));
  await settle();
  expect(seen).toEqual([]);
  // get() throws while the box loads, so the push in the effect isn't reached and seen stays
  // empty. get_current() reports the same state without throwing, along with the list of keys to
  // wait for.
  expect(() => watcher.get()).toThrow(NotReadyError);
  expect(watcher.get_current()).toEqual([false, watcher.get_ready_key()]);
  box('here');
  await settle();
  expect(seen).toEqual(['here!']);

  const direct: string[] = [];
  const late = Box('', true);
  autorun(() => direct.push(late()));
  // Set before any flush, and read by the effect with no watcher between: the effect then waits
  // for the key itself instead of a watcher's list.
  late('now');
  await settle();
  expect(direct).toEqual(['now']);
});

test('a watcher collects all that it misses in one run, and runs again when the last has come', async () => {
  const boxes = [Box(0, true), Box(0, true)];
  // Inside a watcher a loading box notes its key with the catcher and lets the function go on, so
  // the sum reaches the second box and both keys are collected in one run.
  const fn = vi.fn(() => boxes.reduce((sum, box) => sum + box(), 0));
  const watcher = Watcher(fn);
  await settle();
  boxes[0]?.(1);
  await settle();
  expect(watcher.get_current_status().status).toBe('not_ready');
  boxes[1]?.(2);
  expect(watcher.get()).toBe(3);
});

test('readers do not wait for a key on which the outcome no longer depends', async () => {
  const slow = Box('slow', true);
  const use_slow = Box(true);
  const watcher = Watcher(() => (use_slow() ? slow() : 'fast'));
  const seen: string[] = [];
  autorun(() => seen.push(watcher.get()));
  // The slow box stays loading for good. The watcher's new outcome empties its list of keys, and
  // that is what wakes the effect waiting on the list.
  use_slow(false);
  await settle();
  expect(seen).toEqual(['fast']);
});

test('who waits for the keys of a watcher finds its value when they turn', () => {
  const key = MakeKey(null, 'data');
  const inner = Watcher(() => ensure_ready(key) && 'here');
  const watcher = Watcher(() => inner.get());
  const looked = vi.fn(() => {
    try {
      return watcher.get();
    } catch (signal) {
      // The callback runs inside key.turn(), with no flush between. By then both watchers must
      // already count as outdated, or this second look would find the old state and wait again.
      WaitFor((signal as NotReadyError<Key>).not_ready_key, looked);
      return 'loading';
    }
  });
  looked();
  key.turn();
  expect(looked.mock.results.map(({ value }) => value)).toEqual(['loading', 'here']);
});

test('whoever hears that a value is not ready may make it so at once', async () => {
  const use_slow = Box(false);
  const key = MakeKey(null, 'slow');
  const watcher = Watcher(() => (use_slow() ? ensure_ready(key) && 'slow' : 'fast'));
  const seen: unknown[] = [];
  autorun(() => seen.push(watcher.get()));
  // The watcher is ready here, so the listener isn't called yet. It turns the key later, while the
  // watcher is settling as not ready; the list of keys then ends up empty, and the watcher has to
  // invalidate itself to run once more.
  watcher.on_not_ready(() => key.turn());
  use_slow(true);
  await settle();
  expect(seen).toEqual(['fast', 'slow']);
});

test('the key of a watcher that never ran tells of its later waits', async () => {
  const box = Box(0, true);
  const watcher = Watcher(() => box());
  // The list is taken before the first run. The watcher keeps one and the same list and refills it
  // for each wait, so a list built on it here still follows the box.
  const list = MakeKeyList([watcher.get_ready_key()]);
  await settle();
  expect(list.is_turned()).toBe(false);
  box(1);
  await settle();
  expect(list.is_turned()).toBe(true);
});

test('a callback belongs to no computation that happens to cause it', async () => {
  const [trigger, other] = [Box(0), Box(0)];
  const key = MakeKey(null, 'door');
  const promise = new PromiseClass<void>(undefined, 'a test');
  const watcher = Watcher(() => trigger());
  const followed: string[] = [];
  const follow = (name: string) => () => {
    autorun(() => followed.push(`${name} ${other()}`));
  };
  WaitFor(key, follow('key'));
  promise.then(follow('promise'));
  watcher.get();
  watcher.once_change(follow('listener'));
  // Leaves the watcher outdated, so that the effect's first run pulls it and thereby calls the
  // listener in the middle of that run, just as it turns the key and resolves the promise.
  trigger(1);
  const ran = vi.fn(() => {
    watcher.get();
    key.turn();
    promise.resolve();
  });
  autorun(ran);
  // A second run destroys whatever the first one owned. Had the callbacks' effects been made as
  // its children, they would be gone now and the change of other below would reach none of them.
  trigger(2);
  await settle();
  expect(ran).toHaveBeenCalledTimes(2);
  followed.length = 0;
  other(1);
  await settle();
  expect(followed).toEqual(['listener 1', 'key 1', 'promise 1']);
});

test('a key that turns while the run that misses it goes on does not leave half a value', () => {
  const key = MakeKey(null, 'quick');
  const fn = () => {
    const value = key.is_turned() ? 'whole' : 'half';
    if (!key.is_turned()) {
      // Notes the key as awaited and turns it at once. When the run ends nothing is left to wait
      // for, so 'half' is dropped and the function runs again, this time with the key turned.
      ReactiveGlobalState.CurrentNotReadyCatcher?.push(key);
      key.turn();
    }
    return value;
  };
  expect(Watcher(fn).get()).toBe('whole');

  // Each run makes a fresh key, so no attempt can succeed. After 100 in a row the watcher settles
  // on an error that names the last key.
  const endless = Watcher(() => {
    const never_ready = MakeKey(null, 'again and again');
    ReactiveGlobalState.CurrentNotReadyCatcher?.push(never_ready);
    never_ready.turn();
  });
  expect(() => endless.get()).toThrow('autorun keeps waiting for a key that has turned');
  expect(endless.error?.args.key).toBe('Key again and again');
});

test('an error is the outcome of a watcher until it gives a value again', async () => {
  const fails = Box(true);
  const watcher = Watcher(() => {
    if (fails()) throw new UnexpectedError('broken');
  });
  const failures: string[] = [];
  watcher.on_error((failure) => failures.push(failure.message));
  const seen: unknown[] = [];
  autorun(() => {
    const [, , failure] = watcher.get_current(true);
    seen.push(failure?.message);
  });
  expect(() => watcher.get()).toThrow('broken');
  // The value is undefined both during the error and after it, yet the effect must run: an outcome
  // that follows an error isn't compared with the old value.
  fails(false);
  await settle();
  expect([seen, failures]).toEqual([['broken', undefined], ['broken']]);
  expect(watcher.get()).toBe(undefined);
});

test('a comparison that fails counts as a difference, and the screen lives on', async () => {
  const box = Box(0);
  const compare = () => {
    throw new UnexpectedError('incomparable');
  };
  const watcher = Watcher({ fn: () => box(), compare });
  const seen: number[] = [];
  autorun(() => seen.push(watcher.get()));
  for (const value of [1, 2]) {
    box(value);
    await settle();
  }
  expect(seen).toEqual([0, 1, 2]);
  // Three values but two messages: the first value has no predecessor to be compared with.
  expect(logged('error')).toEqual(['incomparable', 'incomparable']);
});

test('a comparison that meets a value still loading makes no reader wait for it', () => {
  const [box, other, loading] = [Box(0), Box(0), Box(0, true)];
  const compare = (value: number, old: number) => loading() === 0 && value === old;
  const watcher = Watcher({ fn: () => box(), compare });
  const reader = Watcher(() => other() + watcher.get());
  expect(reader.get()).toBe(0);
  box(1);
  // Changing other as well makes the reader itself outdated, so the watcher is pulled, and its
  // values compared, in the middle of the reader's run. The comparison runs outside that
  // computation; otherwise the loading box would land among the keys the reader waits for.
  other(1);
  expect(reader.get()).toBe(2);
});

test('an item of the queue that fails stops neither the others nor the queue', async () => {
  const box = Box(0);
  const seen: number[] = [];
  const failing = {
    updateIfNecessary() {
      throw new UnexpectedError('bad item');
    },
  };
  // Puts the failing item in the queue ahead of the effect that box(1) schedules, so the effect is
  // reached only if the flush goes on after the failure.
  batch(() => schedule(failing));
  autorun(() => seen.push(box()));
  box(1);
  await settle();
  expect(seen).toEqual([0, 1]);
  expect(logged('error')).toEqual(['bad item']);
});

test('listeners hear of new values, and may read, change and destroy what they listen to', async () => {
  const box = Box(1);
  const watcher = Watcher(() => box() * 10);
  const heard: unknown[] = [];
  watcher.on_value((value) => {
    heard.push(['every', value, watcher.get()]);
    // The watcher's marks are cleared before its listeners are called, so this change leaves it
    // outdated again and 30 follows in a later run. The remaining listeners still hear 20 first.
    if (value === 20) box(3);
  });
  watcher.once_change((value) => heard.push(['change', value]));
  watcher.once_value((value) => heard.push(['once', value]));
  watcher.on_value(() => {
    throw new UnexpectedError('bad listener');
  });
  watcher.once_condition(
    (value) => value > 25,
    (value) => {
      heard.push(['above 25', value]);
      watcher.destroy();
    },
  );
  box(2);
  await settle();
  expect(heard).toEqual([
    ['every', 10, 10],
    ['once', 10],
    ['every', 20, 20],
    ['change', 20],
    ['every', 30, 30],
    ['above 25', 30],
  ]);
  // Once on registration with 10, then with 20 and with 30; each failure leaves the listeners
  // after it to be called.
  expect(logged('error')).toEqual(['bad listener', 'bad listener', 'bad listener']);
  expect(watcher.alive()).toBe(false);
});

test('a box that an effect sets itself does not run it again', async () => {
  const count = Box(0);
  // The end of a run clears the effect's marks, including one that its own write would leave;
  // otherwise each run would cause the next.
  const ran = vi.fn(() => count(count() + 1));
  autorun(ran);
  await settle();
  expect(ran).toHaveBeenCalledTimes(1);
});

test('a cycle is reported once and ends', async () => {
  const watchers: Autorun<number>[] = [];
  for (const other of [1, 0]) {
    watchers.push(Watcher(() => Math.min((watchers[other]?.get() ?? 0) + 1, 5)));
  }
  // The inner watcher finds the outer one in mid-run without a value, takes 0 and gives 1, so the
  // outer gives 2. In the queue they then raise each other to the cap of 5, where an equal value
  // ends it.
  expect(watchers[0]?.get()).toBe(2);
  await settle();
  expect(watchers.map((watcher) => watcher.value)).toEqual([5, 5]);
  const cyclic = 'Tried to update an autorun while it was already updating, cyclic';
  expect(logged('error')).toEqual([cyclic]);
});

test('a paused effect and all that it made wait, and catch up when released', async () => {
  const [outer, inner] = [Box(0), Box(0)];
  const ran: string[] = [];
  const effect = autorun(() => {
    ran.push(`outer ${outer()}`);
    autorun(() => ran.push(`inner ${inner()}`));
  });
  ran.length = 0;
  effect.pause();
  inner(1);
  await settle();
  expect(ran).toEqual([]);
  effect.unpause();
  // Catching up happens inside unpause(), before any flush.
  expect(ran.splice(0)).toEqual(['inner 1']);
  effect.pause();
  outer(1);
  inner(2);
  await settle();
  effect.unpause();
  // The run of the outer effect replaces the inner one, and the new one reads 2 at once. The old
  // one must end without running, or 'inner 2' would appear twice.
  expect(ran).toEqual(['outer 1', 'inner 2']);
});

test('what an effect made ends with its run, and its clean-up runs once', async () => {
  const box = Box(0);
  const ended: string[] = [];
  const effect = autorun(
    () => {
      const run = box();
      autorun(
        () => {},
        () => ended.push(`child ${run}`),
      );
    },
    () => {
      ended.push('effect');
      throw new UnexpectedError('bad clean-up');
    },
  );
  box(1);
  await settle();
  expect(ended).toEqual(['child 0']);
  effect.destroy();
  effect.destroy();
  // Children end before the clean-up of their parent, and the second destroy() adds nothing. The
  // parent's own clean-up waits for destroy(), while a child's also comes with each new run of its
  // parent.
  expect(ended).toEqual(['child 0', 'child 1', 'effect']);
  expect(logged('error')).toEqual(['Error while cleaning up autorun']);
});

test('a destroyed watcher keeps its last outcome and releases whoever waits for it', () => {
  const warning = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const watcher = Watcher(() => 1);
  watcher.get();
  watcher.destroy();
  expect(watcher.get()).toBe(1);
  expect(warning).toHaveBeenCalledWith('reading from destroyed autorun');
  warning.mockRestore();

  const loading = Watcher(() => Box(0, true)());
  // Makes the watcher run now, so that its list holds the key of a box that nobody will ever set.
  // Only destroy() can then release the waiting callback.
  loading.on_value(() => {});
  const released = vi.fn();
  WaitFor(loading.get_ready_key(), released);
  loading.destroy();
  expect(released).toHaveBeenCalledOnce();
});

test('an effect that ends itself leaves nothing behind', () => {
  const [before, after] = [Box(0), Box(0)];
  const ended = vi.fn();
  // The constructor doesn't run the function, so the constant is assigned by the time the function
  // uses it. What is read or made after destroy() must leave no link and no living child.
  const effect: Autorun = new Autorun(() => {
    before();
    effect.destroy();
    after();
    autorun(() => {}, ended);
  });
  effect.evaluate();
  expect(effect.deps).toBe(null);
  expect(ended).toHaveBeenCalledOnce();
});

test('urgent effects run first, the latest of them before the others', async () => {
  const box = Box(0);
  const ran: string[] = [];
  for (const [name, urgent] of [
    ['a', false],
    ['b', true],
    ['c', true],
    ['d', false],
  ] as const) {
    autorun(() => {
      box();
      ran.push(name);
    }).set_run_immediately(urgent);
  }
  ran.length = 0;
  box(1);
  await flush();
  // Each urgent effect goes in front of what is queued already, which puts c before b; the others
  // keep their order.
  expect(ran).toEqual(['c', 'b', 'a', 'd']);
});

test('a box set by a flush runs its readers in a later one; the key turns on after the last', async () => {
  const [first, second] = [Box(0), Box(0)];
  const seen: number[] = [];
  autorun(() => second(first()));
  autorun(() => seen.push(second()));
  await settle();
  first(1);
  expect(scheduled_key.is_turned()).toBe(false);
  await flush();
  // The first effect has set the second box, but its reader waits for the next flush, and so does
  // whoever waits for the key.
  expect([seen, scheduled_key.is_turned()]).toEqual([[0], false]);
  await flush();
  expect([seen, scheduled_key.is_turned()]).toEqual([[0, 1], true]);
});

test('nobody waits for an untracked effect', async () => {
  const box = Box(0);
  const seen: number[] = [];
  autorun(() => seen.push(box())).stop_tracking();
  box(1);
  expect(scheduled_key.is_turned()).toBe(true);
  await settle();
  expect(seen).toEqual([0, 1]);
});

test('nobody waits for what nobody sees, though it changes without end', async () => {
  const box = Box(0);
  const seen: number[] = [];
  const hidden = Watcher({ fn: () => box(), may_wait: () => true });
  hidden.on_change((value) => seen.push(value as number));
  const changes = setInterval(() => box(box.dangerously_peek() + 1), 12);
  // One change, at 12 ms, has come by now, and another follows every 12 ms, so waiting for an end
  // to the changes would take for ever.
  await vi.advanceTimersByTimeAsync(15);
  const resume = vi.fn();
  wait_for_updates(resume);
  await vi.advanceTimersByTimeAsync(1000);
  expect(resume).toHaveBeenCalled();
  // Must come before settle(), which runs timers until none is left and so couldn't finish with a
  // live interval.
  clearInterval(changes);
  await settle();
  expect(seen.at(-1)).toBe(box.dangerously_peek());
});

test('a chain of watchers of any length waits for one value, and follows it', async () => {
  const LENGTH = 10000;
  const head = Box(0, true);
  const chain = [Watcher(() => head())];
  for (let at = 1; at < LENGTH; at++) {
    const source = chain[at - 1] as Autorun<number>;
    chain.push(Watcher(() => source.get() + 1));
  }
  await settle();
  const last = chain.at(-1) as Autorun<number>;
  const seen: number[] = [];
  last.on_value((value) => seen.push(value));
  expect(last.ready).toBe(false);
  expect(last.max_expected_time()).toBe(null);
  // The text leads from the far end of the chain to the box that is really awaited.
  expect(String(last.ready_keys)).toContain('Switch autorun.Box not_ready_switch');
  head(1);
  await settle();
  // Loading again and then 5 within one flush: listeners hear nothing of the 0, and the last
  // watcher goes from 1 + 9999 to 5 + 9999.
  head(0, true);
  head(5);
  await settle();
  expect(seen).toEqual([LENGTH, LENGTH + 4]);
  expect(logged('error')).toEqual([]);
  for (const watcher of chain) watcher.destroy();
});
