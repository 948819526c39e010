import { useLayoutEffect, useState } from 'react';
import { ElementInstance } from '@/core/element_instance';
import { is_covered } from '@/core/element_instance/cover';
import { Autorun, run_anew, wait_for_updates } from '@/u/shared/async/autorun';

export type Dependencies = readonly unknown[];

export interface FollowOptions {
  /**
   * A component that still shows the same thing gives the same key: then its value stays until the
   * one for the new dependencies is ready.
   */
  recyclingKey?: unknown;
}

/** Is given what was ready last for the same dependencies. */
type Compute<T> = (last?: T) => T;

/** Keeps a value that can't change beyond the component, for others that will ask for the same. */
export interface Memory<T> {
  recall(): T | undefined;
  keep(value: T): void;
}

/**
 * One computation that a component follows. It runs while the component is drawn, so that the first
 * frame has the value. If it read nothing that can change, nothing is left of it but the value.
 */
class Following<T> {
  /** What was ready last. */
  value: T | undefined = undefined;
  watcher: Autorun<T> | undefined = undefined;
  /** What the component shows on the screen. */
  private shown: T | undefined = undefined;
  /** That of the last draw which reached the screen. */
  private attached: Autorun<T> | undefined = undefined;
  /** Tells the component of a value; there is none while it isn't on the screen. */
  private tell: ((value: T) => void) | undefined = undefined;
  private dependencies: Dependencies | undefined = undefined;
  private recycling_key: unknown = undefined;
  private is_reading = false;

  read(fn: Compute<T>, dependencies: Dependencies, options?: Options<T>): void {
    if (this.dependencies && are_same(this.dependencies, dependencies)) {
      if (this.watcher) this.pull(this.watcher);
      return;
    }
    this.dependencies = dependencies;
    const stays =
      options && 'recyclingKey' in options && options.recyclingKey === this.recycling_key;
    if (!stays) this.value = undefined;
    this.recycling_key = options?.recyclingKey;

    const memory = options?.memory;
    const known = memory?.recall();
    this.watcher = undefined;
    if (known === undefined) this.start(fn, memory);
    else this.value = known;
  }

  private start(fn: Compute<T>, memory?: Memory<T>): void {
    // The element that is drawn comes first.
    const [element] = this.dependencies ?? [];
    const may_wait = element instanceof ElementInstance ? () => is_covered(element) : undefined;
    const watcher = new Autorun(() => fn(this.value), { watcher: true, may_wait });
    const is_ready = this.pull(watcher);
    if (watcher.deps) {
      this.watcher = watcher;
      await_commit(watcher);
      return;
    }
    watcher.destroy();
    if (is_ready) memory?.keep(this.value as T);
  }

  private pull(watcher: Autorun<T>): boolean {
    this.is_reading = true;
    try {
      const [is_ready, value] = watcher.get_current(true);
      if (is_ready && !Object.is(value, this.value)) {
        this.value = value;
        if (this.tell) await_screen(this);
      }
      return !!is_ready;
    } finally {
      this.is_reading = false;
    }
  }

  /** To be called a moment after a draw has read a new value. */
  check(): void {
    if (!Object.is(this.value, this.shown)) this.tell?.(this.value as T);
  }

  /** What was drawn with these stands on the screen now. */
  show(
    watcher: Autorun<T> | undefined,
    value: T | undefined,
    redraw: () => void,
    hear: (value?: T) => void = redraw,
  ): void {
    this.shown = value;
    if (watcher === this.attached) return;
    this.leave();
    this.attached = watcher;
    if (watcher) this.attach(watcher, redraw, hear);
  }

  /** The component has left the screen. */
  leave(): void {
    const { attached } = this;
    if (!attached) return;
    this.attached = undefined;
    this.tell = undefined;
    on_screen.delete(attached);
    attached.destroy();
  }

  private attach(watcher: Autorun<T>, redraw: () => void, hear: (value?: T) => void): void {
    has_committed(watcher);
    if (watcher.alive()) {
      this.pull(watcher);
      this.tell = hear;
      this.check();
      watcher.on_change((value) => {
        if (!this.is_reading) hear(value);
      });
      on_screen.set(watcher, () => {
        const shown = this.value;
        this.value = undefined;
        this.pull(watcher);
        if (!Object.is(this.value, shown)) hear(this.value);
      });
    } else {
      // It comes back to the screen.
      this.dependencies = undefined;
      redraw();
    }
  }
}

/** Keeps what the function computes, if nothing that it reads can change. Tells whether it does. */
export function compute_once<T>(fn: () => T, memory: Memory<T>): boolean {
  const watcher = new Autorun(fn, { watcher: true, log_errors: false });
  const [is_ready, value] = watcher.get_current(true);
  const is_fixed = !!is_ready && !watcher.deps;
  watcher.destroy();
  if (is_fixed) memory.keep(value as T);
  return is_fixed;
}

/** What components on the screen follow, each with what shows its present value. */
const on_screen = new Map<unknown, () => void>();

/** No component goes on showing what it has: it is empty until its next value is ready. */
export function forget_values(): void {
  wait_for_updates(() => {
    run_anew(on_screen.keys());
    for (const show of on_screen.values()) show();
  });
}

/** Drawn with a new value, which is lost to the screen if React drops the draw. */
const drawn_anew = new Set<{ check(): void }>();

function await_screen(following: { check(): void }): void {
  if (!drawn_anew.size) setTimeout(check_drawn, 0);
  drawn_anew.add(following);
}

function check_drawn(): void {
  const drawn = [...drawn_anew];
  drawn_anew.clear();
  for (const following of drawn) following.check();
}

/** Drawn, but perhaps never to be seen: a draw can be given up. Whoever comes later starts anew. */
const uncommitted = new Set<{ destroy(): void }>();
const TIME_TO_COMMIT = 10_000;

/** Ends the watcher of a draw that doesn't reach the screen, unless it is told to have got there. */
export function await_commit(watcher: { destroy(): void }): void {
  if (!uncommitted.size) setTimeout(forget_uncommitted, TIME_TO_COMMIT);
  uncommitted.add(watcher);
}

export const has_committed = (watcher: { destroy(): void }) => void uncommitted.delete(watcher);

function forget_uncommitted(): void {
  for (const watcher of uncommitted) watcher.destroy();
  uncommitted.clear();
}

export const are_same = (a: Dependencies, b: Dependencies): boolean =>
  a.length === b.length && a.every((member, at) => Object.is(member, b[at]));

interface Options<T> extends FollowOptions {
  memory?: Memory<T>;
  /**
   * Is given later values, and nothing when the last one doesn't hold any more; without it the
   * component is drawn again.
   */
  hear?: (value?: T) => void;
}

/** What was ready last, for as long as the dependencies are the same. */
export function useFollowing<T>(
  fn: Compute<T>,
  dependencies: Dependencies,
  options?: Options<T>,
): T | undefined {
  const [{ following }, set] = useState(() => ({ following: new Following<T>() }));
  following.read(fn, dependencies, options);
  const { watcher, value } = following;
  useLayoutEffect(() => following.show(watcher, value, () => set({ following }), options?.hear));
  useLayoutEffect(() => () => following.leave(), [following]);
  return value;
}
