/*
 * Pins the exact text of identifiers and the exact numbers of the seeded generators, because the
 * server has to arrive at the same ones. The clock is frozen at a time of 13 digits, the length
 * that the UUID pattern demands, and `Math.random` is replaced where a draw matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import * as logger from '@/logger';
import { get_uuid_seed, is_UUID, Random, short_uid, UUID, UUID_SEED } from './ids';

beforeEach(() => void vi.useFakeTimers({ now: 1798761600000 }));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// The number is padded with zeros on the right: 5e-18 draws 5, which ends up as the same digits as
// 0.5. The last row is the largest double below 1, which still gives 18 digits.
test.each([
  [0.5, '500000000000000000'],
  [5e-18, '500000000000000000'],
  [1 - 2 ** -53, '999999999999999900'],
])('a UUID drawn from %d', (random, digits) => {
  vi.spyOn(Math, 'random').mockReturnValue(random);
  expect(UUID()).toBe(`1798761600000x${digits}`);
  expect(is_UUID(UUID())).toBe(true);
  expect(is_UUID(`${UUID()}0`)).toBe(false);
});

test('the first LUID of a run ends in 2', async () => {
  // The counter lives in the module, so a fresh copy starts at 1 again, and `LUID` raises it
  // before writing.
  vi.resetModules();
  const { LUID } = await import('./ids');
  expect([LUID(), LUID()]).toEqual(['1798761600000x2', '1798761600000x3']);
});

// 70303 is the last counter of three letters, as 26 * 52 * 52 is 70304. From there the offset
// makes the first letter "a", and from 175478784 on it is "y".
test.each([
  [0, '-1', 'AAA'],
  [1, 'abc', 'AABabc'],
  [70303, -1, 'Zzz'],
  [70304, '-1', 'aAaAA'],
  [175478783, '-1', 'xzzzz'],
  // The sum is rounded to a multiple of 16, so neighbours share their letters.
  [175478784, '-1', 'yAAAAYAAAA'],
  [175478785, '-1', 'yAAAAYAAAA'],
])('the short id of %d with the suffix %s', (counter, suffix, id) => {
  expect(short_uid(counter, suffix)).toBe(id);
});

test('a counter too large for letters gives a UUID without the suffix', () => {
  expect(is_UUID(short_uid(1e14, 'abc'))).toBe(true);
});

test('seeded UUIDs carry the start of the run and round as doubles do', () => {
  const seeds = new UUID_SEED(0, 1700000000000);
  expect(seeds.UUID()).toBe('1700000000000x101390422300000000');
  let exact = 1013904223n;
  for (let step = 0; step < 50; step++) {
    // Each `Number()` rounds the exact product or sum just as one step in doubles does; the
    // remainder needs no rounding.
    const product = BigInt(Number(1664525n * exact));
    exact = BigInt(Number(product + 1013904223n)) % 10n ** 18n;
    expect(BigInt(seeds.randn())).toBe(exact);
  }
});

test('a seed record continues where its run stood', () => {
  const stepped = new UUID_SEED(7, 0);
  for (let step = 0; step < 3; step++) stepped.randn();
  const replayed = get_uuid_seed({ seed: 7, timestamp: 0, iterations: 3 });
  // Starting at 3 and replaying 3 steps gives 6, while the seed has moved only three times.
  expect(replayed).toMatchObject({ seed: stepped.seed, iterations: 6 });
});

test('seeded numbers are those of the generator that the server uses', () => {
  // Published first output of the generator for this text.
  expect(new Random('hello.' as unknown as number).next()).toBe(0.9282578795792454);
  const chain = new Random(0.25);
  const drawn = [chain.next(), chain.next(), chain.next()];
  expect(new Random(0.25, 2).next()).toBe(drawn[2]);
  expect(new Random(drawn[0] as number).next()).toBe(drawn[1]);
  const picks = Array.from({ length: 200 }, () => chain.random(3, 6));
  expect(new Set(picks)).toEqual(new Set([3, 4, 5]));
});

test('a replay of more than 100000 steps is warned about', () => {
  const logged = vi.fn();
  logger.register_logger({ log: logged });
  // The constructor loops until `iterations` reaches its target, so the replacement must still
  // count up or the loop would never end.
  vi.spyOn(Random.prototype, 'next').mockImplementation(function (this: Random) {
    this.iterations += 1;
    return 0;
  });
  new Random(1, 100000);
  expect(logged).not.toHaveBeenCalled();
  new Random(1, 100001);
  expect(logged).toHaveBeenCalledExactlyOnceWith('warn', expect.stringContaining('dangerously'), {
    iterations: 100001,
  });
});
