import seedrandom from 'seedrandom';
import { SLOW_RANDOM_LENGTH } from '@/constants/core';
import { enter } from './log_queue';

/*
 * The server computes the same identifiers from the same seeds, and both store them: every step
 * below is done in doubles, rounding included, and numbers are written as the engine writes them.
 */

const E18 = 10 ** 18;

/** Finds a UUID, also inside a longer text. */
export const contains_uuid_regexp = /\d{13}x\d{18}/;
const whole_uuid = /^\d{13}x\d{18}$/;

const uuid_text = (timestamp: number, number: number) =>
  `${timestamp}x${String(number).padEnd(18, '0')}`;

/** Identifies what is stored or sent to the server. */
export function UUID(): string {
  return uuid_text(Date.now(), Math.round(Math.random() * E18));
}

export function is_UUID(value: unknown): value is string {
  return typeof value === 'string' && whole_uuid.test(value);
}

let last_luid = 1;

/** Identifies what never leaves this run of the program. */
export function LUID(): string {
  last_luid += 1;
  return `${Date.now()}x${last_luid}`;
}

/** The first counter that `short_uid` no longer writes in letters. */
export const MAX_SHORT_UID = 100000000000000;

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz';

/** `offset` makes the first letter tell the length: a capital, "a" to "x", or "y". */
const SHORT_UIDS = [
  { below: 26 * 52 ** 2, length: 3, offset: 0 },
  { below: 24 * 52 ** 4, length: 5, offset: 26 * 52 ** 4 },
  { below: MAX_SHORT_UID, length: 10, offset: 50 * 52 ** 9 },
];

/** Names a new object of an app's definition. The suffix "-1" stands for none. */
export function short_uid(counter: number, suffix: string | number): string {
  const form = SHORT_UIDS.find(({ below }) => counter < below);
  if (!form) return UUID();
  let value = counter + form.offset;
  let letters = '';
  while (letters.length < form.length) {
    letters = ALPHABET.charAt(value % 52) + letters;
    value = Math.floor(value / 52);
  }
  return String(suffix) === '-1' ? letters : letters + suffix;
}

/** Where a workflow run's generator stands; phone and server hand it to each other. */
export interface SeedRecord {
  seed: number;
  /** The run's start, in milliseconds. */
  timestamp: number;
  iterations?: number | null;
}

export function get_random_seed(): number {
  return Math.round(Math.random() * E18) % E18;
}

export function get_uuid_seed(record: SeedRecord): UUID_SEED {
  return new UUID_SEED(record.seed, record.timestamp, record.iterations);
}

/** Draws the ids of one workflow run, the same ones on phone and server. */
export class UUID_SEED {
  seed: number;
  timestamp: number;
  /** Counts the replayed steps twice, as the server does. */
  iterations: number;

  constructor(seed: number, timestamp: number, iterations?: number | null) {
    this.seed = seed;
    this.timestamp = timestamp;
    this.iterations = iterations ?? 0;
    for (let step = iterations ?? 0; step > 0; step--) this.randn();
  }

  randn(): number {
    this.seed = (1664525 * this.seed + 1013904223) % E18;
    this.iterations += 1;
    return this.seed;
  }

  UUID(): string {
    return uuid_text(this.timestamp, this.randn());
  }
}

/** Draws numbers from 0 to below 1, each the seed of the next. */
export class Random {
  seed: number;
  iterations = 0;

  constructor(seed: number, iterations = 0) {
    if (iterations > SLOW_RANDOM_LENGTH) {
      enter('warn', 'dangerously high random initialization iterations', { iterations });
    }
    this.seed = seed;
    while (this.iterations < iterations) this.next();
  }

  next(): number {
    this.seed = seedrandom(String(this.seed))();
    this.iterations += 1;
    return this.seed;
  }

  /** A whole number from `min` to below `max`. */
  random(min: number, max: number): number {
    return Math.floor(this.next() * (max - min) + min);
  }
}

let counts: Map<string, number> | undefined;

/** Counts how often a place in the code is passed, while somebody has turned counting on. */
export function count(name: string): void {
  counts?.set(name, (counts.get(name) ?? 0) + 1);
}

export function start_count(): void {
  counts = new Map();
}

/** Prints the counts, highest first. Counting stays on. */
export function stop_count(): void {
  const highest_first = [...(counts ?? [])].sort(([, a], [, b]) => b - a);
  for (const [name, times] of highest_first) console.log(`${name}: ${times}`);
}
