import { createSignal, type Signal } from 'solid-js';

/**
 * Turns on once, when the element is to be drawn. Nearly all are on before anybody looks, and need no
 * signal of Solid's.
 */
export class DrawSignal {
  is_on = false;
  private signal: Signal<boolean> | undefined = undefined;

  get(): boolean {
    if (this.is_on) return true;
    this.signal ??= createSignal(false);
    return this.signal[0]();
  }

  set(is_on: true): void {
    this.is_on = is_on;
    this.signal?.[1](is_on);
  }
}
