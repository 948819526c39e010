import $ from 'jquery';
import { log, warn } from '@/logger';
import { own } from '@/u/shared/k_object';

export interface VelocityOptions {
  /** In milliseconds; each effect has its own. */
  duration?: number;
  /** Of the node's style: from the beginning, or with "none" in the end. Null leaves it alone. */
  display?: string | null;
  visibility?: string | null;
  complete_cb?: () => void;
}

/** Steps, each with what it moves, its share of the time, and more. */
interface Effect {
  calls: [moves: Record<string, unknown> | 'reverse', ...unknown[]][];
}

interface Library {
  (node: JQuery, effect: string | object, options?: object | boolean): void;
  /** All that it plays by name. */
  Redirects: Record<string, unknown>;
  RegisterEffect: {
    (name: string, effect: Effect): void;
    packagedEffects: Record<string, Effect>;
  };
}

let library: Library | undefined;
let loading: Promise<void> | undefined;

async function load(): Promise<void> {
  await import('velocity-animate');
  await import('velocity-animate/velocity.ui');
  library = ($ as unknown as { Velocity: Library }).Velocity;
}

/** Calls back once effects can be played, and also when they can't be loaded: then nothing moves. */
export function with_velocity(callback: () => void): void {
  if (library) {
    callback();
    return;
  }
  loading ??= load().catch((failure) => {
    loading = undefined;
    log(failure);
  });
  void loading.then(callback);
}

/** Plays an effect on a node, or moves its style to other values. It always completes. */
export function velocity(
  canvas: JQuery,
  effect: string | JQuery.PlainObject,
  { complete_cb, ...options }: VelocityOptions = {},
): void {
  with_velocity(() => {
    const is_known = typeof effect !== 'string' || !!(library && own(library.Redirects, effect));
    if (library && is_known) {
      library(canvas, effect, { ...options, complete: complete_cb });
      return;
    }
    if (library) warn('Could not find animation', { name: effect });
    complete_cb?.();
  });
}

/** Leaves the node as it is at this moment, and forgets how it was moved. Nothing completes. */
export function stop_velocity(canvas: JQuery): void {
  library?.(canvas, 'stop', true);
  const remembered: { transformCache: object } | undefined = canvas.data('velocity');
  if (remembered) remembered.transformCache = {};
}

const scale = (value: unknown, factor: number): unknown =>
  typeof value === 'number' ? value * factor : value;

/** The name of the same effect for a node whose full opacity is another. */
export function with_opacity(name: string, factor: number): string {
  if (factor === 1 || !library) return name;
  const { Redirects, RegisterEffect } = library;
  const scaled = `custom_${factor}_${name}`;
  if (own(Redirects, scaled)) return scaled;
  const effect = own(RegisterEffect.packagedEffects, name);
  if (!effect) {
    warn('Could not find animation', { name });
    return name;
  }
  const copy = structuredClone(effect);
  let has_changed = false;
  for (const [moves] of copy.calls) {
    if (moves === 'reverse' || moves.opacity === undefined) continue;
    const { opacity } = moves;
    moves.opacity = Array.isArray(opacity)
      ? opacity.map((value) => scale(value, factor))
      : scale(opacity, factor);
    has_changed = true;
  }
  if (!has_changed) return name;
  RegisterEffect(scaled, copy);
  return scaled;
}
