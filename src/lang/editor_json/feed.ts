import { editor_lib } from '@/editor/host';
import Lib from '@/lib';
import { log } from '@/logger';
import { PromiseClass } from '@/u/shared/async/k_async';
import { LUID } from '@/u/shared/ids';
import { running_test } from '@/u/shared/run_environment';
import { watch_version_changes } from '../watch_version_changes';
import { type Entry, Places, settle } from './changes';
import type { EditorNode } from './node';
import { in_one_step } from './steps';

/** An edit of this page that the feed has not reached yet. */
interface OpenEdit {
  id: string;
  /** The last change that its author had when he made it. */
  seen: number;
  /** Once the server has answered. */
  last_change?: number;
}

/** Milliseconds from a reply to the next question. */
const PAUSE = 3000;

const to_number = (given: unknown) => Number.parseInt(String(given), 10);

/**
 * Brings the edits of others. Each change of a version has a number, and the feed tells all that came
 * after one of them, our own included.
 *
 * - Every value that the tree holds has all changes up to `since`. What is loaded with a lower number
 *   moves `since` back: to hear of a change twice does no harm, since the last at each place counts.
 * - An edit stays open until `since` has passed its number. Entries that touch it wait as long.
 */
export class Feed {
  private readonly root: EditorNode;
  private since: number | undefined;
  private outgoing = new Map<string, OpenEdit[]>();
  private incoming: Entry[] = [];
  private polling = new PromiseClass<void>();
  private is_watching = false;
  private has_started = false;
  /** There is reason to ask. */
  private has_news = false;
  /** The pause after the last reply is over, and no question is out. */
  private can_ask = false;
  private failures = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private _paused = false;
  private _pause_timeout: ReturnType<typeof setTimeout> | undefined;

  constructor(root: EditorNode) {
    this.root = root;
  }

  // When to ask

  pause(duration?: number): void {
    clearTimeout(this._pause_timeout);
    this._paused = true;
    if (duration) this._pause_timeout = setTimeout(() => this.unpause(), duration);
  }
  unpause(): void {
    clearTimeout(this._pause_timeout);
    this._paused = false;
    this.check(true);
  }
  is_paused(): boolean {
    return this._paused;
  }

  /** Gives the promise of the next question, or nothing during a pause. */
  check(now = false): PromiseClass<void> | undefined {
    if (this._paused) return undefined;
    this.has_started = true;
    const polling = new PromiseClass<void>(undefined, 'checking for new');
    this.polling = polling;
    if (now) this.has_news = true;
    this.watch();
    clearTimeout(this.timer);
    this.can_ask = false;
    this.timer = setTimeout(
      () => {
        this.can_ask = true;
        this.ask_if_needed();
      },
      now ? 0 : PAUSE,
    );
    polling.callback((error) => {
      if (!error && !this._paused) return;
      if (error) log(error);
      this.failures++;
      this.has_news = true;
      setTimeout(() => this.check(), this.failures ** 2 * 1000);
    });
    return polling;
  }

  private watch(): void {
    if (this.is_watching) return;
    this.has_news = true;
    if (!Lib()?.is_edit_mode()) return;
    this.is_watching = true;
    watch_version_changes(this.root.appname(), this.root.app_version(), (_, last_change) => {
      if (!this.is_news(to_number(last_change))) return;
      this.has_news = true;
      this.ask_if_needed();
    });
  }

  /**
   * Whether somebody else has made one of the changes up to this number, or one that an edit of ours met at
   * the server: it may have put the two together.
   */
  private is_news(last_change: number): boolean {
    const { since = 0 } = this;
    const own = [...this.outgoing.values()]
      .flat()
      .filter((edit) => (edit.last_change ?? Infinity) <= last_change);
    const seen = Math.min(since, ...own.map((edit) => edit.seen));
    return last_change - seen > own.length;
  }

  private ask_if_needed(): void {
    if (this.can_ask && (this.has_news || this.incoming.length)) this.ask();
  }

  private ask(): void {
    this.can_ask = false;
    const { since, root } = this;
    if (since === undefined) {
      this.check();
      return;
    }
    if (running_test()) return;
    this.has_news = false;
    const { location, get_session_id } = editor_lib();
    const place = [root.appname(), root.app_version(), since, get_session_id()].join('/');
    const reply = location.get<Entry[]>(`server://appeditor/changes/${place}`);
    this.polling.resolve(reply.then((entries) => this.take(entries, since)));
  }

  /** A reply that was asked from elsewhere may lack what came before it. */
  private take(entries: readonly Entry[], asked_from: number): void {
    if (this._paused || this.since !== asked_from) {
      this.has_news = true;
      if (!this._paused) this.check();
      return;
    }
    this.failures = 0;
    const last = entries.at(-1);
    if (last) this.since = to_number(last.last_change);
    if (entries.some(({ action }) => action === 'overwrite')) this.begin_anew();
    else {
      this.incoming.push(...entries);
      this.resolve(this.since);
    }
    if (last) this.root.update_last_change(last.last_change, last.last_change_date);
    this.check();
  }

  /** Another definition is there: what is open here belongs to the old one. */
  private begin_anew(): void {
    this.incoming = [];
    this.outgoing.clear();
    const session_id = LUID();
    editor_lib().get_session_id = () => session_id;
    this.root.mark_invalid().callback((error) => {
      if (error) log(error);
    });
  }

  // What was loaded, and when

  loaded(given: unknown): void {
    const last_change = to_number(given);
    if (Number.isNaN(last_change)) return;
    const is_back = this.since !== undefined && last_change < this.since;
    if (this.since === undefined || is_back) this.since = last_change;
    if (!this.has_started) this.check();
    if (!is_back) return;
    this.has_news = true;
    this.ask_if_needed();
  }

  // Edits of this page, and those that have to wait for them

  is_incoming(): boolean {
    return this.incoming.length > 0;
  }

  has_edit(path: string): boolean {
    return new Places(this.outgoing.keys()).meet(path);
  }

  /** Whether an edit of this very place is without an answer. */
  waits_at(path: string): boolean {
    return !!this.outgoing.get(path)?.some((edit) => edit.last_change === undefined);
  }

  /** Forgets the edits that the feed has passed. */
  resolve(last_change: number): void {
    for (const [path, edits] of this.outgoing) {
      this.keep(
        path,
        edits.filter((edit) => (edit.last_change ?? Infinity) > last_change),
      );
    }
    this.apply();
  }

  apply(): void {
    in_one_step(() => this.apply_all());
  }
  private apply_all(): void {
    const { changes, waiting } = settle(this.incoming, this.outgoing.keys());
    this.incoming = waiting;
    for (const { path, data } of changes) {
      if (!path.length) {
        this.root._update(data);
        this.root.update_last_change();
      } else
        path.reduce<EditorNode>((node, key) => node._child(key), this.root)._set_on_parent(data);
    }
  }

  /** Without a number the edit is on its way. */
  add(path: string, id: string, last_change?: number): void {
    const edits = this.outgoing.get(path) ?? [];
    if (last_change === undefined) {
      this.outgoing.set(path, [...edits, { id, seen: this.since ?? 0 }]);
      return;
    }
    const edit = edits.find((one) => one.id === id);
    if (edit && last_change > (this.since ?? 0)) edit.last_change = last_change;
    else this.cancel(path, id);
  }

  cancel(path: string, id: string): void {
    const edits = this.outgoing.get(path) ?? [];
    this.keep(
      path,
      edits.filter((edit) => edit.id !== id),
    );
    this.apply();
  }

  /** A place is loaded anew, perhaps without our last edits: they come back as if they were others'. */
  forget_edits(path: string): void {
    const place = new Places([path]);
    const forgotten = [...this.outgoing.keys()].filter((edited) => place.meet(edited));
    if (!forgotten.length) return;
    for (const edited of forgotten) this.outgoing.delete(edited);
    this.has_news = true;
    this.apply();
    this.ask_if_needed();
  }

  private keep(path: string, edits: OpenEdit[]): void {
    if (edits.length) this.outgoing.set(path, edits);
    else this.outgoing.delete(path);
  }
}
