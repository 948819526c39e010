/*
 * Builds random graphs of boxes, watchers and effects, applies random actions and compares what
 * the core gives with a plain model. `Graph` keeps the real sources beside the steps that compute
 * them, so `anew` can work out the outcomes without the core's tracking. The functions handed to
 * the core also count changes and note a fault when they run though nothing they read has changed.
 * Faults are collected rather than thrown, because a throw inside a computation would pass for one
 * of its outcomes.
 */
import fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { register_logger } from '@/logger';
import { NotReadyError, OwnerError } from '@/u/shared/errors';
import { type Autorun, autorun, BoxClass, Watcher } from './autorun';
import { TIME_TO_DRAW } from './autorun_scheduler';
import { type KeyBase, WaitFor } from './k_async';

// Random graphs that change at random, beside a plain recomputation of every value.

register_logger({ log: () => {} });
beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

type Source = BoxClass<number> | Autorun<number>;
/** A text is a failure. */
type Outcome = number | string;
const LOADING = 'loading';

/** Reads a source, unless the sum of what was read before leaves this remainder. */
interface Step {
  source: number;
  unless: number;
}

/** Gives small numbers, so that a change often makes no difference. */
function compute(steps: Step[], read: (at: number) => number): number {
  // An example: two sources give 3 and 2, with `unless` 1 and 3. The sum 0 leaves 0, so the first
  // is read and makes 3; 3 % 4 is 3, so the second is skipped and the result is 3. Were the first
  // 2, the second would be read too: values decide which sources a run depends on.
  let sum = 0;
  for (const { source, unless } of steps) if (sum % 4 !== unless) sum += read(source);
  // Sums of 8 and 17 fail, so failures also travel through the graph.
  if (sum % 9 === 8) throw new OwnerError(`refuses ${sum}`);
  return sum % 5;
}

function outcome_of(fn: () => number): Outcome {
  try {
    return fn();
  } catch (failure) {
    return failure instanceof NotReadyError ? LOADING : (failure as Error).message;
  }
}

class Graph {
  /** Boxes and watchers. What is computed reads only sources that stand before it. */
  readonly sources: Source[] = [0, 1, 2, 3].map((value) => new BoxClass(value));
  /** How a watcher is computed, or what an effect writes into a box. */
  readonly steps = new Map<Source, Step[]>();
  readonly effects: {
    run: Autorun;
    writes: BoxClass<number>[];
    state: 'on' | 'paused' | 'ended';
  }[] = [];
  readonly waiting = new Set<Source>();
  readonly faults: string[] = [];
  /** Whether nobody sees what half of the watchers give. */
  is_covered = false;
  private readonly changes = new Map<Source, number>();

  /** Small numbers, which are the likely ones, stand for the latest sources: graphs grow deep. */
  from_end(at: number): number {
    // With six sources, 0 gives index 5 and 7 gives index 4.
    return this.sources.length - 1 - (at % this.sources.length);
  }

  changed(source: Source): void {
    this.changes.set(source, (this.changes.get(source) ?? 0) + 1);
  }

  set(box: BoxClass<number>, value: number): void {
    // Must look before `set` overwrites the state. An equal value in a ready box isn't counted, as
    // it gives readers no reason to run.
    if (box.is_not_ready || box.state !== value) this.changed(box);
    box.set(value);
  }

  add_watcher(steps: Step[]): void {
    // The callback names `watcher` before it is assigned, which works only because the function
    // doesn't run within the `Watcher` call.
    const fn = this.function_of(steps, () => this.changed(watcher));
    const may_wait = this.sources.length % 2 ? () => this.is_covered : undefined;
    const watcher: Autorun<number> = Watcher({ fn, may_wait });
    this.add(watcher, steps);
  }

  /** An effect with another one inside; each writes what it computes into a box. */
  add_effect(steps: Step[], inner_steps: Step[]): void {
    const [box, inner_box] = [new BoxClass(0), new BoxClass(0)];
    const write = (to: BoxClass<number>, fn: () => number) => () => {
      // The entry is missing while the effect hasn't been pushed yet, hence the first check.
      if (this.effects[at] && this.effects[at].state !== 'on') this.faults.push('ran while off');
      this.set(to, fn());
    };
    const at = this.effects.length;
    // Made once, so it remembers across runs what the last one read. The inner effect's function
    // is made anew in each outer run and starts as loading, so its first run is never a fault.
    const outer = write(box, this.function_of(steps));
    const run = autorun(() => {
      autorun(write(inner_box, this.function_of(inner_steps)));
      outer();
    });
    this.effects.push({ run, writes: [box, inner_box], state: 'on' });
    this.add(box, steps);
    this.add(inner_box, inner_steps);
  }

  private add(source: Source, steps: Step[]): void {
    this.sources.push(source);
    this.steps.set(source, steps);
  }

  /** Complains of a run without a reason: nothing that the last one read has changed since. */
  private function_of(steps: Step[], on_change = () => {}): () => number {
    let last: Outcome = LOADING;
    let seen: [Source, number | undefined][] = [];
    return () => {
      const [last_before, seen_before] = [last, seen];
      let is_loading = false;
      seen = [];
      try {
        const value = compute(steps, (at) => {
          const source = this.sources[at] as Source;
          is_loading ||= source instanceof BoxClass && source.is_not_ready;
          try {
            return source.get();
          } finally {
            // Counted after the read, even a failed one: reading a watcher may recompute it and
            // raise its count.
            seen.push([source, this.changes.get(source)]);
          }
        });
        last = value;
        return value;
      } catch (failure) {
        last = failure instanceof NotReadyError ? LOADING : String(failure);
        throw failure;
      } finally {
        // A run that met a loading box may still give a value. It counts as loading all the same,
        // so the next run needs no reason.
        if (is_loading) last = LOADING;
        const is_same = seen_before.every(([source, count]) => this.changes.get(source) === count);
        if (is_same && last_before !== LOADING) this.faults.push('ran without a reason');
        if (last !== last_before || typeof last === 'string') on_change();
      }
    };
  }

  /** What each source would give if all were computed now. */
  anew(): Map<Source, Outcome> {
    const outcomes = new Map<Source, Outcome>();
    // One pass is enough, because steps refer only to sources that stand earlier in the list.
    for (const source of this.sources) {
      if (source instanceof BoxClass)
        outcomes.set(source, source.is_not_ready ? LOADING : source.state);
      else outcomes.set(source, this.recompute(source, outcomes));
    }
    return outcomes;
  }

  recompute(source: Source, outcomes: Map<Source, Outcome>): Outcome {
    return outcome_of(() =>
      compute(this.steps.get(source) ?? [], (at) => {
        const outcome = outcomes.get(this.sources[at] as Source);
        if (outcome === LOADING) throw new NotReadyError(null);
        if (typeof outcome === 'string') throw new OwnerError(outcome);
        return outcome as number;
      }),
    );
  }

  /** No effect waits for what nobody sees. */
  async draw(): Promise<void> {
    await vi.advanceTimersByTimeAsync(TIME_TO_DRAW / 2);
    const outcomes = this.anew();
    for (const { writes, state } of this.effects) {
      for (const box of state === 'on' ? writes : []) {
        const expected = this.recompute(box, outcomes);
        // An effect that loads or fails writes nothing, so its box rightly keeps an older value.
        if (typeof expected === 'number') expect(box.state).toBe(expected);
      }
    }
  }

  async settle(): Promise<void> {
    await vi.runAllTimersAsync();
    await this.draw();
    const outcomes = this.anew();
    // A source that is ready by now should have called its waiter back, which takes it out of the
    // set.
    for (const source of this.waiting) expect(outcomes.get(source)).toBe(LOADING);
  }
}

type Action = (graph: Graph, at: number, value: number) => unknown;
const box_at = (graph: Graph, at: number) => graph.sources[at % 4] as BoxClass<number>;
const effect_at = (graph: Graph, at: number) => {
  const living = graph.effects.filter(({ state }) => state !== 'ended');
  // With no living effect the index is NaN and the result undefined, which the callers allow for.
  return living[at % living.length];
};

const actions: Record<string, Action> = {
  set: (graph, at, value) => graph.set(box_at(graph, at), value),
  unload(graph, at) {
    box_at(graph, at).not_ready();
    graph.changed(box_at(graph, at));
  },
  read(graph, at) {
    const source = graph.sources[graph.from_end(at)] as Source;
    const expected = graph.anew().get(source);
    const outcome = outcome_of(() => source.get());
    // While something loads, who has read it before keeps what he made of it.
    if (expected !== LOADING) expect(outcome).toBe(expected);
  },
  /** As code outside all computations does. */
  wait(graph, at) {
    const source = graph.sources[graph.from_end(at)] as Source;
    const look = () => {
      if (!(source instanceof BoxClass || source.alive())) return;
      try {
        graph.waiting.delete(source);
        source.get();
      } catch (failure) {
        if (!(failure instanceof NotReadyError)) return;
        graph.waiting.add(source);
        WaitFor(failure.not_ready_key as KeyBase, look);
      }
    };
    look();
  },
  settle: (graph) => graph.settle(),
  draw: (graph) => graph.draw(),
  cover(graph, at) {
    graph.is_covered = at % 2 === 0;
  },
  pause(graph, at) {
    const effect = effect_at(graph, at);
    if (effect) effect.state = 'paused';
    effect?.run.pause();
  },
  resume(graph, at) {
    const effect = effect_at(graph, at);
    // Set before `unpause`, so that a run within that call isn't noted as one while off.
    if (effect) effect.state = 'on';
    effect?.run.unpause();
  },
  end(graph, at) {
    const effect = effect_at(graph, at);
    if (effect) effect.state = 'ended';
    effect?.run.destroy();
  },
};

/**
 * Remainders of 4 go from 0 to 3, so an `unless` of 4 or 5 means that the source is read in any
 * case.
 */
const a_step = fc.record({ source: fc.nat(), unless: fc.nat(5) });
const a_program = fc.array(a_step, { minLength: 1, maxLength: 4 });
const a_node = fc.record({
  kind: fc.constantFrom('watcher', 'watcher', 'effect'),
  steps: a_program,
  inner: a_program,
});
const an_action = fc.tuple(
  fc.constantFrom('set', 'set', 'set', 'set', 'read', 'draw', 'settle', ...Object.keys(actions)),
  fc.nat(),
  fc.nat(5),
);

test('whatever changes, all is as if computed anew, and nothing runs without a reason', () =>
  fc.assert(
    fc.asyncProperty(
      fc.array(a_node, { maxLength: 12, size: 'max' }),
      fc.array(an_action, { maxLength: 30, size: 'max' }),
      async (nodes, chosen) => {
        const graph = new Graph();
        // Turns random numbers into indexes of sources that exist already, which rules out cycles.
        // With only the four boxes, 6 becomes index 1.
        const bound = (steps: Step[]) =>
          steps.map((step) => ({ ...step, source: graph.from_end(step.source) }));
        for (const { kind, steps, inner } of nodes) {
          if (kind === 'effect') graph.add_effect(bound(steps), bound(inner));
          else graph.add_watcher(bound(steps));
        }
        for (const [name, at, value] of chosen) await actions[name]?.(graph, at, value);
        await graph.settle();
        const outcomes = graph.anew();
        for (const source of graph.sources) {
          const expected = outcomes.get(source);
          if (expected !== LOADING) expect(outcome_of(() => source.get())).toBe(expected);
        }
        expect(graph.faults).toEqual([]);

        // Readers go before what they read: effects first, then watchers from the latest back.
        // After that no source may have a link left.
        for (const { run } of graph.effects) run.destroy();
        for (const source of [...graph.sources].reverse()) {
          if (!(source instanceof BoxClass)) source.destroy();
        }
        expect(graph.sources.filter(({ subs }) => subs)).toEqual([]);
      },
    ),
    { numRuns: 500 },
  ));
