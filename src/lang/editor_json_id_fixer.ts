import type { StoredJSON } from '@/lang/contracts/values';
import { error as log_error, warn } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';
import { PromiseClass } from '@/u/shared/async/k_async';
import { UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { own } from '@/u/shared/k_object';
import type { EditorNode } from './editor_json/node';

/** Milliseconds between looks at whether all edits of others have arrived. */
const LOOK_EVERY = 500;
/** Seconds. */
const READ_LIMIT = 30;
const MOST_WARNINGS = 5;

let warnings = 0;

/** What is done about an id, and what only a person can do. */
interface Step {
  status: 'executed' | 'not executed';
  action: string;
  [detail: string]: unknown;
}

/** By the tree's unique text and the id: those whose correction has not begun. */
const reports = new Map<string, Report>();

/**
 * The index and the definition disagree about an id: `path` is where it was met, if anywhere. The
 * promise settles when that is put right, or found not to be possible.
 */
export function report_broken(
  root: EditorNode,
  id: string,
  path?: string | null,
): PromiseClass<void> {
  if (typeof id !== 'string') {
    throw new UnexpectedError('must call id_to_path fixer with string id', { id_type: typeof id });
  }
  const name = `${root.toUniqueString()} ${id}`;
  const report = get_or_make(reports, name, () => new Report(root, id));
  if (typeof path === 'string') report._paths.add(path);
  wait_for_consistent_state(name, report);
  return report.finished;
}

function wait_for_consistent_state(name: string, report: Report): void {
  setTimeout(() => {
    if (reports.get(name) !== report) return;
    if (report.root.is_incoming_changes()) {
      wait_for_consistent_state(name, report);
      return;
    }
    reports.delete(name);
    report.correct();
  }, LOOK_EVERY);
}

class Report {
  readonly root: EditorNode;
  readonly id: string;
  readonly _paths = new Set<string>();
  readonly finished = new PromiseClass<void>(undefined, 'Report corrected');
  private index_location: StoredJSON;
  private values = new Map<string, StoredJSON>();
  private authoritative_path: string | undefined;
  /** New ids for those that have the same one. Nobody gives them out: other places may use the old. */
  private _paths_to_change = new Map<string, string>();

  constructor(root: EditorNode, id: string) {
    this.root = root;
    this.id = id;
  }

  correct(): void {
    const steps = run_once(READ_LIMIT, () => this.load_current_state())
      .then(() => this.propose_changes())
      .then(() => run_once(READ_LIMIT, () => this.validate_changes()))
      .then((is_valid) => {
        if (is_valid) this.execute_changes();
        else log_error('appquery.uid() may be generating ids that already exist!');
      });
    steps.callback((err) => {
      if (err) log_error('Error running id_to_path_fixer', { err });
    });
    this.finished.resolve(steps);
    // Most of those who report an id don't wait for the outcome.
    this.finished.callback(() => {});
  }

  private index_entry(id: string): EditorNode {
    return this.root.by_path('_index.id_to_path')._child(id) as EditorNode;
  }
  private load_current_state(): void {
    this.index_location = this.index_entry(this.id)._raw();
    const paths = [...this._paths];
    if (typeof this.index_location === 'string') paths.push(this.index_location);
    this.values = new Map(paths.map((path) => [path, this.root.by_path(path)._raw()]));
  }

  private propose_changes(): void {
    const { index_location } = this;
    const owners = [...this.values]
      .filter(([, value]) => own(value, 'id') === this.id)
      .map(([path]) => path);
    this.authoritative_path = owners.find((path) => path === index_location) ?? owners[0];
    for (const path of owners) {
      if (path !== this.authoritative_path) this._paths_to_change.set(path, this.root.uid());
    }
  }

  private validate_changes(): boolean {
    const known = [...this._paths_to_change.values()].map((id) => this.index_entry(id)._raw());
    return known.every((path) => path == null);
  }

  private execute_changes(): void {
    const { id, authoritative_path: to = null, _paths_to_change } = this;
    const change_log: Step[] = [];
    if ((this.index_location ?? null) !== to) {
      const is_safe = !_paths_to_change.size && !id.includes('.');
      if (is_safe) this.index_entry(id)._set(to, { intent: { name: 'IdToPathFixer' } });
      const status = is_safe ? 'executed' : 'not executed';
      change_log.push({ status, action: 'set authoritative path', for_id: id, to });
    }
    for (const [_path, new_id] of _paths_to_change) {
      change_log.push({ status: 'not executed', action: 'set _path to new id', _path, new_id });
    }
    if (!change_log.length || warnings++ >= MOST_WARNINGS) return;
    warn('id_to_path fixer fixed issues in id_to_path_index', {
      id,
      _paths: [...this._paths],
      change_log,
    });
  }
}
