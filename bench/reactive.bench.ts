/*
 * Times reactive cores on the same graphs of boxes, watchers and effects, and weighs the memory of
 * their watchers. Each core is wrapped in one interface, so a shape is written once for all of
 * them. A shape first builds what it needs, then returns a function that makes one run and settles
 * it. The loops at the end pair shapes with cores in the exported table, whose entries make their
 * core only when called.
 */
import * as preact from '@preact/signals-core';
import * as mobx from 'mobx';
import type { Bench } from './bench.ts';
import { prepare, settle } from './timers.ts';

/** What the shapes below ask of a reactive core. */
interface Core {
  box(initial: number): { (): number; (value: number): unknown };
  watcher(fn: () => number): () => number;
  /** A value that isn't there yet: to read it throws. */
  loading(): () => number;
  effect(fn: () => void): void;
  /** Runs what a change has queued. */
  settle(): void;
}

/** The other libraries have no values that load: theirs are computations that fail. */
function fail(): never {
  throw new Error('loading');
}

const cores: Record<string, () => Core | Promise<Core>> = {
  async kestro() {
    // Comes before the import, so that the code loads with the replaced setTimeout in place and
    // its timers land in the list that settle empties.
    prepare();
    const { autorun, Box, Watcher } = await import('@/u/shared/async/autorun');
    return {
      box: Box as Core['box'],
      watcher(fn) {
        const watcher = Watcher(fn);
        return () => watcher.get();
      },
      loading() {
        const watcher = Watcher(Box<number>(0, true).get);
        return () => watcher.get();
      },
      effect: autorun,
      settle,
    };
  },
  '@preact/signals-core': () => ({
    box(initial) {
      const signal = preact.signal(initial);
      return (value?: number) => {
        // Only undefined means a read: 0 is a number to write like the others.
        if (value === undefined) return signal.value;
        signal.value = value;
        return value;
      };
    },
    watcher(fn) {
      const computed = preact.computed(fn);
      return () => computed.value;
    },
    loading() {
      const computed = preact.computed(fail);
      return () => computed.value;
    },
    effect: preact.effect,
    // Effects run within the write itself here, so no queue is left to empty.
    settle() {},
  }),
  mobx() {
    mobx.configure({ enforceActions: 'never' });
    return {
      box(initial) {
        const box = mobx.observable.box(initial, { deep: false });
        return (value?: number) => {
          if (value === undefined) return box.get();
          box.set(value);
          return value;
        };
      },
      watcher(fn) {
        const computed = mobx.computed(fn);
        return () => computed.get();
      },
      loading() {
        const computed = mobx.computed(fail);
        return () => computed.get();
      },
      effect: mobx.autorun,
      settle() {},
    };
  },
};

type Shape = (core: Core) => () => unknown;

/** Changes the box to another number at every run, and waits for the consequences. */
const drive = ({ settle }: Core, head: (value: number) => unknown) => {
  // Kept across runs and raised before the write: the first run writes 1 over the initial 0, and
  // no write repeats the number before it, which would change nothing.
  let turn = 0;
  return () => {
    head(++turn);
    settle();
  };
};

const times = <T>(count: number, make: (at: number) => T) =>
  Array.from({ length: count }, (_, at) => make(at));

const shapes: Record<string, Shape> = {
  'a chain of 1,000 watchers': (core) => {
    const head = core.box(0);
    let last: () => number = head;
    for (let depth = 0; depth < 1000; depth++) {
      // A constant of this round: closures over the variable itself would all call the final
      // watcher, and that one would call itself. With the head at 1 the chain ends at 1001.
      const source = last;
      last = core.watcher(() => source() + 1);
      last();
    }
    core.effect(() => last());
    return drive(core, head);
  },
  'one box with 10,000 readers': (core) => {
    const head = core.box(0);
    for (let reader = 0; reader < 10000; reader++) core.effect(() => head());
    return drive(core, head);
  },
  'a lattice of diamonds, 100 deep and 10 wide': (core) => {
    const head = core.box(0);
    let layer: (() => number)[] = times(10, () => head);
    for (let depth = 0; depth < 100; depth++) {
      const above = layer as [() => number, ...(() => number)[]];
      layer = times(10, (at) => {
        const left = above[at] ?? above[0];
        const right = above[at + 1] ?? above[0];
        // Reads left twice but comes to right + 1, so the numbers stay small instead of doubling
        // with each layer: a head of 1 gives 2 in the first layer and 101 in the hundredth.
        return core.watcher(() => left() + right() + 1 - left());
      });
    }
    core.effect(() => {
      for (const node of layer) node();
    });
    return drive(core, head);
  },
  '1,000 reads that change at every run': (core) => {
    const head = core.box(0);
    const boxes = times(2000, core.box);
    core.effect(() => {
      // Odd numbers read boxes 1000 to 1999, even ones 0 to 999, so each run drops all the box
      // reads of the one before.
      const start = (head() % 2) * 1000;
      for (let at = start; at < start + 1000; at++) boxes[at]?.();
    });
    return drive(core, head);
  },
  // An effect reads them all: else the others' watchers are not kept up to date, as ours are.
  'creation of 100,000 boxes and watchers': (core) => () => {
    core.effect(() => {
      for (let at = 0; at < 100000; at++) {
        const box = core.box(at);
        core.watcher(() => box())();
      }
    });
    core.settle();
  },
  'first look of 10,000 watchers at a value that loads': (core) => () => {
    const loading = core.loading();
    core.effect(() => {
      for (let at = 0; at < 10000; at++) {
        // Each look throws; caught here, it doesn't end the effect before the other watchers have
        // had theirs.
        try {
          core.watcher(() => loading() + at)();
        } catch {}
      }
    });
    core.settle();
  },
};

const bench: Bench = {};
for (const [title, shape] of Object.entries(shapes)) {
  bench[title] = {};
  for (const [name, make] of Object.entries(cores)) {
    bench[title][name] = async () => shape(await make());
  }
}

const memory = 'memory of a watcher that reads a box and is read';
bench[memory] = {};
for (const [name, make] of Object.entries(cores)) {
  bench[memory][name] = async () => {
    const core = await make();
    const box = core.box(0);
    const used = () => {
      core.settle();
      globalThis.gc?.();
      return process.memoryUsage().heapUsed;
    };
    // Holds the watchers, so that the garbage collection before the second reading can't free
    // them.
    const watchers: (() => number)[] = [];
    const before = used();
    core.effect(() => {
      for (let at = 0; at < 100000; at++) {
        const watcher = core.watcher(() => box());
        watcher();
        watchers.push(watcher);
      }
    });
    // The second reading settles before the length is taken, so an effect that was queued has
    // filled the array by then. Growth of 20,000,000 bytes would give 200 B.
    return { figure: `${Math.round((used() - before) / watchers.length)} B` };
  };
}
export default bench;
