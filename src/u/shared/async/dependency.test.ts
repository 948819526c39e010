/*
 * Checks the links between sources and readers directly, without a scheduler or real computations.
 * Stub readers record what they are told, and a rerun is imitated by setting the fields that a
 * computation would set. The order of the links matters throughout, because it decides which are
 * reused and who is told first.
 */
import { expect, test, vi } from 'vitest';
import { Dependency, type Link, register_dependency, type Subscriber } from './dependency';

function subscriber(told: string[] = [], name = ''): Subscriber {
  return {
    deps: null,
    depsTail: null,
    recomputing: false,
    _invalidate: (level) => told.push(`${name}${level}`),
  };
}

function links(sub: Subscriber): Link[] {
  const chain: Link[] = [];
  for (let link = sub.deps; link; link = link.nextDep) chain.push(link);
  return chain;
}

test('a run that reads the same again keeps every link; what moved gets a new one', () => {
  const [a, b, c] = [Dependency(), Dependency(), Dependency()];
  const reader = subscriber();
  // The second b directly follows the first and adds no link.
  for (const dep of [a, b, b, c]) register_dependency(dep, reader);
  const before = links(reader);
  expect(before.map((link) => link.dep)).toEqual([a, b, c]);

  reader.recomputing = true;
  // With the tail at null, reading starts over at the head of the chain, where the old links wait
  // to be matched.
  reader.depsTail = null;
  for (const dep of [a, b, c]) register_dependency(dep, reader);
  expect(links(reader)).toEqual(before);
  expect(links(reader).every((link, at) => link === before[at])).toBe(true);

  reader.depsTail = null;
  for (const dep of [a, c, b]) register_dependency(dep, reader);
  const after = links(reader);
  // c isn't the next old link, so it gets a new one in front of b, which is then reused. The old c
  // stays behind the tail, as nothing here ends the run.
  expect(after.map((link) => link.dep)).toEqual([a, c, b, c]);
  expect(after[2]).toBe(before[1]);
  expect(reader.depsTail).toBe(before[1]);
});

test('readers are told in the order in which they first read, once for each link', () => {
  const told: string[] = [];
  const [a, b] = [Dependency(), Dependency()];
  const [first, second] = [subscriber(told, 'first '), subscriber(told, 'second ')];
  register_dependency(a, first);
  register_dependency(a, second);
  register_dependency(b, first);
  // b was read in between, so this makes a second link to a, and the first reader is told twice.
  register_dependency(a, first);
  a.invalidate();
  expect(told).toEqual(['first 3', 'second 3', 'first 3']);
  a.register();
  expect(a._observers).toEqual([first, second, first]);
});

test('a one-time callback runs at the next change only, even when it asks for another one', () => {
  const source = Dependency();
  // Asks again from inside the call; the limit of 9 keeps a wrong implementation from looping
  // forever.
  const called = vi.fn(() => {
    if (called.mock.calls.length < 9) source.once_invalidate(called);
  });
  source.once_invalidate(called);
  source.invalidate();
  expect(called).toHaveBeenCalledTimes(1);
  source.invalidate();
  expect(called).toHaveBeenCalledTimes(2);

  const other = Dependency();
  const once = vi.fn();
  other.once_invalidate(once);
  expect(other.needed()).toBe(true);
  other.invalidate();
  other.invalidate();
  expect(once).toHaveBeenCalledTimes(1);
  // The used callback leaves no link behind, so the source no longer counts as needed.
  expect([other.needed(), other.subs, other.subsTail]).toEqual([false, null, null]);
});
