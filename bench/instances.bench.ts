/*
 * Measures the life, the memory and the hiding of element instances, with pairs of a box and a
 * watcher as the measure of what the reactive core alone would take. instances() and pairs() both
 * offer make and end: life() times the two together, and memory() weighs what make leaves behind.
 * The last row works on one group of 1,000 texts that stays.
 */
import type { Bench } from './bench.ts';
import { prepare, settle } from './timers.ts';

const COUNT = 10_000;
/** A view with `groups` groups, and so many texts in each. */
async function open(groups: number, texts: number) {
  prepare();
  const { open_view } = await import('../test/world.ts');
  const many = (count: number, make: (at: number) => object) =>
    Object.fromEntries(Array.from({ length: count }, (_, at) => [`e${at}`, make(at)]));
  // Keys such as e0 return in every group, so the group's number goes into the id: t3_7 is text 7
  // of group 3.
  const text = (group: number) => (at: number) => ({ id: `t${group}_${at}`, type: 'Text' });
  return open_view(many(groups, (at) => ({ elements: many(texts, text(at)) })));
}

async function instances() {
  // 100 groups with 99 texts each are 100 + 9,900 = 10,000 elements, the page itself not counted.
  const { element } = await open(100, COUNT / 100 - 1);
  const { ElementInstance } = await import('@/core/element_instance');
  return {
    make() {
      const page = new ElementInstance(element, 'run');
      page.split_namespace();
      page.register();
      // The children are read only for the effect of reading: the texts must have their instances
      // before these are ended or weighed.
      for (const group of page.children) void group.children;
      return page;
    },
    end: (page: InstanceType<typeof ElementInstance>) => page.destroy(),
  };
}

async function pairs() {
  prepare();
  const { Box, Watcher } = await import('@/u/shared/async/autorun');
  return {
    make: () =>
      Array.from({ length: COUNT }, (_, at) => {
        const box = Box(at);
        const watcher = Watcher(() => box());
        // One read makes the watcher run its function, so that the pair is connected and not
        // merely created.
        watcher.get();
        return watcher;
      }),
    end(watchers: { destroy(): void }[]) {
      for (const watcher of watchers) watcher.destroy();
    },
  };
}

const life =
  <T>(open_work: () => Promise<{ make(): T; end(made: T): void }>) =>
  async () => {
    const { make, end } = await open_work();
    return () => {
      end(make());
      settle();
    };
  };

const memory =
  <T>(open_work: () => Promise<{ make(): T }>) =>
  async () => {
    const { make } = await open_work();
    const used = () => {
      // Work still waiting could hold on to objects, so it is finished before garbage is
      // collected.
      settle();
      globalThis.gc?.();
      return process.memoryUsage().heapUsed;
    };
    // This first result is dropped. What is set up only once, such as compiled code, is then
    // already part of the first measurement.
    make();
    const before = used();
    const kept = make();
    // A heap grown by 2,000,000 bytes gives 200 B for each.
    const each = (used() - before) / COUNT;
    return { figure: kept ? `${Math.round(each)} B` : '' };
  };

const bench: Bench = {
  'making, registering and ending 10,000 element instances': {
    kestro: life(instances),
    'as many pairs of a box and a watcher': life(pairs),
  },
  'memory of an element instance': {
    kestro: memory(instances),
    'a pair of a box and a watcher': memory(pairs),
  },
  'hiding and showing a group of 1,000 elements': {
    async kestro() {
      const page = await open(1, 1000);
      const [group] = page.children;
      // Each child is asked once beforehand, so its visibility has been worked out before the
      // group is hidden.
      for (const child of group?.children ?? []) child.is_visible();
      return () => {
        group?.do_hide();
        // Showing the group again restores the state in which the next run must start.
        group?.do_show();
        settle();
      };
    },
    async 'writing 1,000 boxes twice'() {
      prepare();
      const { Box } = await import('@/u/shared/async/autorun');
      const boxes = Array.from({ length: 1000 }, () => Box(true));
      return () => {
        // The boxes begin as true, so writing false first makes both rounds real changes and
        // leaves them true for the next run.
        for (const value of [false, true]) for (const box of boxes) box(value);
        settle();
      };
    },
  },
};
export default bench;
