/*
 * Runs the loading of lists against plain arrays, without any component. `draw` plays the
 * component's part: it reads as many items as are counted, tells `follow` of them, and does so
 * again whenever a load asks for a redraw. Time stands still unless a test advances it, and the
 * connection and failures are switched by variables which are reset before each test.
 */
import { afterEach, beforeEach, expect, type Mock, test, vi } from 'vitest';
import { lib_of } from '../../../test/lib';

vi.hoisted(() => Object.assign(globalThis, { isNativeRuntime: true }));

import type { ElementInstance } from '@/core/element_instance';
import { set_global_lib } from '@/lib';
import * as logger from '@/logger';
import { loading_of } from './list_loading';
import { type Grouping, getConstraints, read_items } from './list_sections';

let is_online: boolean;
/**
 * Callbacks that wait for the connection. Nothing calls them by itself; a test has to.
 */
let waiting: (() => void)[];
let failure: Error | undefined;

/**
 * The first length of a section is also its group, by which its count is kept, so sections of one
 * list need different lengths. `items` is the array that is read, and a test may let it grow.
 */
const section = (count: number): Grouping & { items: number[] } => {
  const items = Array.from({ length: count }, (_, at) => at);
  const get_children = vi.fn((from: number, n: number) => {
    if (failure) throw failure;
    return is_online ? items.slice(from, from + n) : [];
  });
  return { group: count, listWrapper: { get_children } as never, is_always_shown: false, items };
};

/** A list on the screen: whatever is loaded is drawn, and the loading told of it. */
function draw(...first: Grouping[]) {
  let groupings = first;
  const state = vi.fn();
  const loading = loading_of({ state } as unknown as ElementInstance);
  const counts = () => groupings.map(loading.count_of);
  const read = () => groupings.map((grouping) => read_items(grouping, loading.count_of(grouping)));
  let loaded = read();
  const follow = () => {
    loaded = read();
    loading.follow(groupings, loaded);
  };
  // New sections go in front and shift the others, whose counts must follow them to their new
  // places.
  const add = (...more: Grouping[]) => {
    groupings = [...more, ...groupings];
    follow();
  };
  const leave = loading.attach(follow);
  follow();
  // By default the latest items, looked up at the time of the call. Passing older ones plays a
  // report that comes late.
  const reach_end = (shown = loaded) => loading.reach_end(groupings, shown);
  return {
    loading,
    add,
    counts,
    follow,
    leave,
    read,
    reach_end,
    has_ended: () => state.mock.calls.some(([, value]) => value === false),
  };
}

beforeEach(() => {
  vi.useFakeTimers();
  is_online = true;
  waiting = [];
  failure = undefined;
  const location = {
    is_online: () => is_online,
    once_online: (callback: () => void) => void waiting.push(callback),
  };
  set_global_lib(lib_of({ location, current_timezone: () => 'Europe/Berlin' }));
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Lets pending promises finish without moving the clock, so no pause before a retry runs out.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

test('a load fills one page, over as many sections as it takes', async () => {
  const { counts, reach_end, has_ended } = draw(section(3), section(40));
  await settle();
  // The 3 items don't fill a page of 25, so the same load goes on to the next section and takes 25
  // of its 40.
  expect([counts(), has_ended()]).toEqual([[3, 25], false]);
  reach_end();
  await settle();
  expect([counts(), has_ended()]).toEqual([[3, 40], true]);
});

test('a page is asked for once, with the item that tells whether more follow', async () => {
  const long = section(100);
  draw(long);
  await settle();
  const { get_children } = long.listWrapper as unknown as { get_children: Mock };
  // The first call is the load, the second the list reading its 25 items and one more. Both ask
  // for the same range.
  expect(get_children.mock.calls).toEqual([
    [0, 26],
    [0, 26],
  ]);
});

test('sections that come while another one loads are loaded, too', async () => {
  const { add, counts } = draw(section(3));
  // Comes while the first load is busy, which turns other loads away. They are made up for when it
  // ends, as the section now in front has no count yet.
  add(section(1), section(2));
  await settle();
  expect(counts()).toEqual([1, 2, 3]);
});

test('the end of what was shown before the newest page loads nothing', async () => {
  const { counts, read, reach_end } = draw(section(100));
  const empty = read();
  await settle();
  const first_page = read();
  // Nothing was shown then, while 25 are counted by now, so this end is out of date.
  reach_end(empty);
  await settle();
  expect(counts()).toEqual([25]);
  reach_end();
  await settle();
  reach_end(first_page);
  await settle();
  expect(counts()).toEqual([50]);
});

test('a page that is drawn at once, and leaves the screen half empty, is followed by the next', async () => {
  const { counts, follow, loading, reach_end } = draw(section(60));
  // Replaces the redraw of `draw`. The end is reported while the load is still busy, is
  // remembered, and is looked at once the load is over: 25, 50, then 60.
  loading.attach(() => {
    follow();
    reach_end();
  });
  await settle();
  expect(counts()).toEqual([60]);
});

test('what a list gains is loaded within its first page and between others, else when its end is near', async () => {
  const [first, last] = [section(30), section(10)];
  const { counts, follow, reach_end } = draw(first, last);
  await settle();
  reach_end();
  await settle();
  expect(counts()).toEqual([30, 10]);
  const gain = async (to: typeof first, count: number) => {
    to.items.push(...Array.from({ length: count }, () => 0));
    follow();
    await settle();
    return counts();
  };
  // Only 10 were loaded, less than a page, so the rest comes at once. The 5 after that wait,
  // because 30 are loaded already.
  expect(await gain(last, 20)).toEqual([30, 30]);
  expect(await gain(last, 5)).toEqual([30, 30]);
  // Lies before the last section and is loaded at once, but that load stops short of the last
  // section, whose 5 keep waiting.
  expect(await gain(first, 2)).toEqual([32, 30]);
  expect(await gain(last, 5)).toEqual([32, 30]);
  reach_end();
  await settle();
  expect(counts()).toEqual([32, 40]);
});

// With exactly 25, the page is full, yet the list asks for 26 and gets 25, which tells it that
// nothing follows.
test.each([0, 10, 25])('a list of %i things is loaded at once', async (count) => {
  const { has_ended } = draw(section(count));
  await settle();
  expect(has_ended()).toBe(true);
});

test('a load that failed is repeated, after longer and longer pauses, while the list is drawn', async () => {
  const log = vi.spyOn(logger, 'log').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  failure = new Error('no answer');
  const { counts, loading, leave } = draw(section(10));
  await vi.advanceTimersByTimeAsync(29_000);
  expect(log).toHaveBeenCalledTimes(1);
  // Tries come at 0, 30 and 90 seconds, as the pause doubles from 30 to 60. The next would be due
  // at 210, but leaving cancels it.
  await vi.advanceTimersByTimeAsync(62_000);
  expect(log).toHaveBeenCalledTimes(3);
  leave();
  await vi.advanceTimersByTimeAsync(600_000);
  expect(log).toHaveBeenCalledTimes(3);
  failure = undefined;
  // Drawing the list again repeats a failed load immediately, without waiting for a pause.
  loading.attach(() => {});
  await settle();
  expect(counts()).toEqual([10]);
});

test('without a connection a list waits for it', async () => {
  is_online = false;
  const { counts } = draw(section(10));
  await settle();
  // No count, rather than 0: an empty answer without a connection doesn't mean that the section is
  // empty.
  expect(counts()).toEqual([undefined]);
  is_online = true;
  for (const go_on of waiting) go_on();
  await settle();
  expect(counts()).toEqual([10]);
});

test('a section ends where the next one begins', () => {
  const bounds = (group: number, fn: string, interval: number) =>
    getConstraints(group, fn, 'price', interval).map(({ value }) => value);
  // 0.2 + 0.1 lies above it.
  expect(bounds(0.2, 'bucket', 0.1)).toEqual([0.2, 0.3]);
  // The day on which clocks go forward in Berlin has 23 hours. Adding 24 would end the section an
  // hour into the next day.
  const spring_forward = Date.parse('2026-03-28T23:00Z');
  expect(bounds(spring_forward, 'day', 1)[1]).toBe(Date.parse('2026-03-29T22:00Z'));
});
