import { isDeepStrictEqual } from 'node:util';
import { merged_steps, STEPS } from '../../../src/lang/editor_json/workflow_steps.ts';
import { type Path, type Stored, value_at, with_value } from './editor_places.ts';

/** What editors hear of one change. */
export interface Change {
  path: Path;
  /** The new value; null where something was removed. */
  data: Stored;
  last_change: number;
  /** Milliseconds since the epoch. */
  last_change_date: number;
  /** Another definition has taken the place of the whole. */
  action?: 'overwrite';
}

export type Numbered = Pick<Change, 'last_change' | 'last_change_date'>;

/** One version of an app's definition, as its authors edit it together. Each change has its number. */
export class EditedVersion {
  stored: Stored;
  private changes: Change[] = [];
  private newest: Numbered;

  constructor(stored: Stored, newest: Numbered, changes: readonly Change[] = []) {
    this.newest = newest;
    this.stored = stored;
    this.note(newest);
    for (const change of changes) this.take(change);
  }

  get last_change(): number {
    return this.newest.last_change;
  }

  /** `steps_before`, of an edit within a workflow: its steps as the author had them. */
  change(path: Path, data: Stored, steps_before?: Stored): Change {
    const edit = as_meant(this.stored, path, data, steps_before);
    const change = { ...edit, ...after(this.newest) };
    this.take(change);
    return change;
  }

  overwrite(stored: Stored): Change {
    this.stored = stored;
    const change: Change = { path: [], data: null, ...after(this.newest), action: 'overwrite' };
    this.take(change);
    return change;
  }

  /** Those of everybody, also of whoever asks. */
  since(position: number): Change[] {
    return this.changes.filter(({ last_change }) => last_change > position);
  }

  private take(change: Change): void {
    // Who hears that all is new needs nothing of what was before.
    if (change.action) this.changes = [];
    else this.stored = with_value(this.stored, change.path, change.data);
    this.changes.push(change);
    this.note(change);
  }

  /** The numbers can be read like other places. */
  private note({ last_change, last_change_date }: Numbered): void {
    this.newest = { last_change, last_change_date };
    this.stored = Object.entries(this.newest).reduce<Stored>(
      (stored, [key, value]) => with_value(stored, [key], value),
      this.stored,
    );
  }
}

export const after = ({ last_change }: Numbered): Numbered => ({
  last_change: last_change + 1,
  last_change_date: Date.now(),
});

/** A colleague may have given the steps of the workflow other positions than the author saw. */
function as_meant(
  stored: Stored,
  path: Path,
  data: Stored,
  steps_before?: Stored,
): Pick<Change, 'path' | 'data'> {
  const end = path.lastIndexOf(STEPS) + 1;
  const [workflow, place] = [path.slice(0, end - 1), path.slice(0, end)];
  const now = value_at(stored, place);
  const is_as_seen = !end || steps_before === undefined || isDeepStrictEqual(now, steps_before);
  if (is_as_seen || !value_at(stored, workflow)) return { path, data };
  const edited = with_value(steps_before, path.slice(end), data);
  return { path: place, data: merged_steps(steps_before, edited, now) };
}
