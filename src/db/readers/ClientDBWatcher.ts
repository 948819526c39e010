import type { AuthorValue } from '@/lang/contracts/values';
import { get_current_eval_node, with_eval_node } from '@/lang/evaluation/eval_node_state';
import { Autorun } from '@/u/shared/async/autorun_class';
import { schedule } from '@/u/shared/async/autorun_scheduler';
import {
  forget_sources,
  register_dependency,
  tell_readers,
  updateSources,
} from '@/u/shared/async/dependency_new';
import { type KeyBase, throw_not_ready } from '@/u/shared/async/k_async';
import {
  type InvalidationLevel,
  type Link,
  ReactiveGlobalState,
  run_for,
  type Source,
  type Subscriber,
} from '@/u/shared/async/reactive_state_new';
import { NotReadyError, UnexpectedError } from '@/u/shared/errors';

/**
 * The results of one range of a query. It runs again when something that it read has changed and
 * somebody wants to know; its readers do so only when the results are others.
 */
export class ClientDBWatcher implements Source, Subscriber {
  readonly id: string;
  /** Cache keys of the server plans that it has read. */
  readonly plans = new Set<string>();
  results: AuthorValue[] | undefined = undefined;
  /** What the last computation waited for. */
  ready_key: KeyBase | undefined = undefined;
  /** What views show until then, if there is anything. */
  private meanwhile: AuthorValue[] | undefined = undefined;
  /** Set by each computation, before it may have to wait. */
  find_meanwhile?: () => AuthorValue[] | undefined;
  /** Why the last computation failed: the next reader has it tried again. */
  error: unknown = undefined;

  deps: Link | null = null;
  depsTail: Link | null = null;
  subs: Link | null = null;
  subsTail: Link | null = null;
  recomputing = false;
  _dirty = true;
  _check = false;

  private readonly fn: (range: ClientDBWatcher) => AuthorValue[];
  /** Told when something has changed and nobody reads the results any more. */
  private readonly on_end?: () => void;
  private readonly cur_eval_node = get_current_eval_node();

  constructor(id: string, fn: (range: ClientDBWatcher) => AuthorValue[], on_end?: () => void) {
    this.id = id;
    this.fn = fn;
    this.on_end = on_end;
  }

  /** The results, for the current computation. */
  read(): AuthorValue[] {
    if (this.error) this._dirty = true;
    this.updateIfNecessary(true);
    this.register();
    const { error, ready_key, meanwhile, results } = this;
    if (error) throw error;
    if (ready_key && !ready_key.is_turned()) {
      // Workflows have no autorun: who acts by a list waits for its new rows.
      if (meanwhile && ReactiveGlobalState.CurrentAutoRun instanceof Autorun) return meanwhile;
      throw_not_ready(ready_key, false);
    }
    if (results) return results;
    throw new UnexpectedError('Asked for value of a ClientDBWatcher before it had evaluated');
  }
  register(): void {
    register_dependency(this);
  }
  needed(): boolean {
    return this.subs !== null;
  }
  serves_readers(): boolean {
    return this.needed();
  }

  updateIfNecessary(force = false): void {
    if (!force && !this.needed()) {
      this.end();
      return;
    }
    if (this._check) {
      for (let link = this.deps; link && !this._dirty; link = link.nextDep) {
        link.dep.updateIfNecessary();
      }
      this._check = false;
    }
    if (this._dirty) this.update();
  }

  /** It follows nothing until somebody reads it again. */
  private end(): void {
    this._dirty = true;
    this._check = false;
    forget_sources(this);
    this.on_end?.();
  }

  update(): void {
    if (!this._dirty) return;
    let results: AuthorValue[] = [];
    let ready_key: KeyBase | undefined;
    let meanwhile: AuthorValue[] | undefined;
    let error: unknown;
    this.recomputing = true;
    this.depsTail = null;
    try {
      results = run_for(this, null, () => with_eval_node(this.cur_eval_node, () => this.fn(this)));
    } catch (thrown) {
      if (thrown instanceof NotReadyError && thrown.not_ready_key) {
        ready_key = thrown.not_ready_key as KeyBase;
        register_dependency(ready_key.turned_dependency(), this);
        meanwhile = this.find_meanwhile?.();
      } else error = thrown;
    }
    updateSources(this);
    this.recomputing = false;
    const is_same =
      !error &&
      !this.error &&
      !meanwhile &&
      !this.meanwhile &&
      !!this.results &&
      same_results(results, this.results);
    Object.assign(this, { results, ready_key, meanwhile, error, _dirty: false });
    if (!is_same) tell_readers(this, 2);
  }

  _invalidate(level: InvalidationLevel): void {
    const was_clean = !this._check && !this._dirty;
    if (level > 1) {
      this._dirty = true;
      this._check = false;
    } else if (!this._dirty) this._check = true;
    if (this.recomputing && level !== 2) {
      const message = 'assertion error: current_result invalidated too soon';
      throw new UnexpectedError(message, { watcher: this.id });
    }
    if (!was_clean) return;
    ReactiveGlobalState.batch(() => schedule(this));
    tell_readers(this, 1);
  }
}

/** Items are ids, numbers and texts, seldom more. */
const same_results = (a: AuthorValue[], b: AuthorValue[]): boolean =>
  a.length === b.length &&
  a.every((item, index) => {
    const other = b[index];
    return (
      item === other || (typeof item === 'object' && JSON.stringify(item) === JSON.stringify(other))
    );
  });
