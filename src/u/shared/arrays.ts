import type { AuthorValue } from '@/lang/contracts/values';
import { get_or_make } from './get_or_make';
import { is_plain_record } from './k_object';

export { LinkedList, TimeoutLinkedList } from './linked_list';

/** Removes every element that is the value, in place. */
export function array_remove<T>(list: T[] | null | undefined, value: T): void {
  if (!list) return;
  let kept = 0;
  for (const item of list) if (item !== value) list[kept++] = item;
  list.length = kept;
}

export function array_replace<T>(list: readonly T[], old: T, replacement: T): T[] {
  return list.map((item) => (item === old ? replacement : item));
}

export function groupBy<T>(
  list: readonly T[],
  key: (item: T) => string | number,
): Record<string, T[]> {
  const groups = new Map<string, T[]>();
  for (const item of list) get_or_make(groups, String(key(item)), () => []).push(item);
  return Object.fromEntries(groups);
}

/** Whether a plain record has the keys of a list, from 0 on without a gap. */
export function isArrayLike(value: AuthorValue): boolean {
  return Object.keys(value).every((key, at) => key === String(at)) && is_plain_record(value);
}

export function join_into_human_readable_list(list: ReadonlyArray<string | null | undefined>) {
  if (list.length < 2) return list[0] || '';
  return `${list.slice(0, -1).join(', ')} and ${list.at(-1) ?? ''}`;
}

/** The two halves; the first has the odd element. */
export function partition<T>(list: readonly T[]): [T[], T[]] {
  const half = Math.ceil(list.length / 2);
  return [list.slice(0, half), list.slice(half)];
}

/** The numbers from `a` to below `b`, or from 0 to below `a`. */
export function range(a: number, b?: number): number[] {
  const [start, end] = b === undefined ? [0, a] : [a, b];
  const numbers: number[] = [];
  for (let number = start; number < end; number++) numbers.push(number);
  return numbers;
}

/** The numbers from below `b` down to `a`, or from below `a` down to 0. */
export function range_right(a: number, b?: number): number[] {
  const [start, end] = b === undefined ? [0, a] : [a, b];
  const numbers: number[] = [];
  for (let number = end - 1; number >= start; number--) numbers.push(number);
  return numbers;
}

/** Shuffles in place. */
export function shuffle_array<T>(list: T[]): T[] {
  for (let i = list.length - 1; i > 0; i--) {
    const j = Math.floor(Math.random() * (i + 1));
    [list[i], list[j]] = [list[j] as T, list[i] as T];
  }
  return list;
}

/** First what `order` names, in its order, then the rest of the list, each once. */
export function sort_array<T>(list: readonly T[], order: readonly T[]): T[] {
  const rest = new Set(list);
  const preferred = order.filter((item) => rest.has(item));
  for (const item of preferred) rest.delete(item);
  return [...preferred, ...rest];
}

/** One element for each text form, the last one; ordered as the keys of a record. */
export function unique<T>(list: readonly T[]): T[] {
  return Object.values(Object.fromEntries(list.map((item) => [String(item), item])));
}

export function zip<A, B, R>(left: readonly A[], right: readonly B[], fn: (a: A, b: B) => R): R[] {
  if (left.length !== right.length) {
    throw new Error(`zip: left array size ${left.length}; right array size ${right.length}`);
  }
  return left.map((item, index) => fn(item, right[index] as B));
}
