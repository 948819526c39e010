import type { ElementInstance } from '@/core/element_instance';
import { appquery } from '@/lang/appquery';
import { MakeKeyList, MakeSwitch } from '@/u/shared/async/k_async';
import { UnexpectedError } from '@/u/shared/errors';

/** Draws the waits of a web page. A phone has none, and there nothing of this shows. */
export interface WaitLooks {
  line: {
    start(colour: string): void;
    /** To a fraction of its way. */
    move(fraction: number): void;
    finish(): void;
    show(is_shown: boolean): void;
    is_visible(): boolean;
  };
  /** Gives what stops it; nothing where the element has no node. */
  spin(instance: ElementInstance, colour: string): (() => void) | undefined;
  has_node(instance: ElementInstance): boolean;
}

let looks: WaitLooks | undefined;

/** Called by the start of a web page. */
export function set_wait_looks(given: WaitLooks): void {
  looks = given;
}

/** Milliseconds that a wait may last before anybody is told of it. */
const LINE_DELAY = 200;
const SPINNER_DELAY = 700;
/** After the last wait, for the line to fade. */
const TIME_TO_FADE = 400;
const LONG_WAIT = 10_000;

/** On while nothing is waited for. */
export const no_status_bar = MakeSwitch(null, 'no_status_bar');
no_status_bar.turn_on();
/** Turned while no element waits with a spinner. */
export const spinner_key = MakeKeyList();

let waits = 0;
let fading: ReturnType<typeof setTimeout> | undefined;

/**
 * Begins a wait, which a thin line at the top of the page shows. The function that it gives ends the
 * wait; given a fraction, it moves the line that far.
 */
export function show_progress_line(awaited: unknown): (fraction?: number) => void {
  if (!looks) return () => {};
  if (!awaited) {
    throw new UnexpectedError('must pass in what we are waiting on (a key or promise preferably)');
  }
  const { line } = looks;
  if (waits++ === 0) begin_waiting(line);
  const warning = setTimeout(
    () => console.warn('warning: status bar still waiting on ', awaited),
    LONG_WAIT,
  );
  let is_open = true;
  let has_moved = false;
  return (fraction) => {
    if (!is_open) return;
    if (fraction !== undefined) {
      has_moved = true;
      line.move(fraction);
      return;
    }
    is_open = false;
    clearTimeout(warning);
    waits -= 1;
    if (waits === 0) {
      line.finish();
      fading = setTimeout(() => no_status_bar.turn_on(), TIME_TO_FADE);
    } else if (has_moved) line.move(0.5);
  };
}

function begin_waiting(line: WaitLooks['line']): void {
  clearTimeout(fading);
  no_status_bar.turn_off();
  setTimeout(() => {
    if (waits > 0) line.start(appquery.get_public_setting('status_bar_color') || '#29d');
  }, LINE_DELAY);
}

/** Ends the line, whatever is still waited for. */
export const force_done = (): void => looks?.line.finish();

export const hide_run_mode = (): void => looks?.line.show(false);
export const show_run_mode = (): void => looks?.line.show(true);
export const bar_visible = (): boolean => !!looks?.line.is_visible();

/** The ids of the elements that wait. */
const spinning = new Set<string>();

/** Shows in the element itself that it waits, until the function that it gives is called. */
export function spinner(instance: ElementInstance): () => void {
  const id = instance.element_id();
  if (!looks?.has_node(instance) || spinning.has(id)) return () => {};
  const { spin } = looks;
  const key = spinner_key.make(null, 'spinner_key');
  spinning.add(id);
  let stop: (() => void) | undefined;
  const delay = setTimeout(() => {
    stop = spin(instance, appquery.get_public_setting('spinner_color') || 'black');
  }, SPINNER_DELAY);
  return () => {
    clearTimeout(delay);
    stop?.();
    stop = undefined;
    if (key.is_turned()) return;
    spinning.delete(id);
    key.turn();
  };
}

/** The editor's line of text that tells whether the app is saved. Where there is no such line, nobody is told. */
export interface StatusLine {
  show(text: string): void;
  /** An empty text gives it its own colour. */
  color(color: string): void;
}

let status_line: StatusLine | undefined;

/** Called by the editor's page, which draws the line. */
export function set_status_line(line: StatusLine): void {
  status_line = line;
}
export const show_simple_status = (text: string): void => status_line?.show(text);
export const color_simple_status = (color: string): void => status_line?.color(color);
