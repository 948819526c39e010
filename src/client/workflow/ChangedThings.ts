import { type FieldEdits, fields_between } from '@/db/things/thing_cache';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { get_or_make } from '@/u/shared/get_or_make';

type Data = Record<string, AuthorValue> | null | undefined;

/**
 * Ids of the things that the steps of a run have changed here. It also knows what they have written:
 * the server may refuse that, and not what else the user has changed in the same things.
 */
export class ChangedThings extends Set<string> {
  /** As the things of the current step were before it. */
  private readonly before = new Map<string, Data>();
  /** By id: before and after each step. */
  private readonly steps = new Map<string, Array<[before: Data, after: Data]>>();

  /** Before the thing is written. */
  override add(id: string): this {
    if (!this.before.has(id)) this.before.set(id, held(id));
    return super.add(id);
  }
  end_step(): void {
    for (const [id, before] of this.before) {
      get_or_make(this.steps, id, () => []).push([before, held(id)]);
    }
    this.before.clear();
  }
  /** Nothing for a thing that was made or deleted. */
  fields(id: string): FieldEdits | undefined {
    const written: FieldEdits = {};
    for (const [before, after] of this.steps.get(id) ?? []) {
      if (!before || !after) return undefined;
      for (const [name, { was, now }] of Object.entries(fields_between(before, after))) {
        written[name] = { was: written[name] ? written[name].was : was, now };
      }
    }
    return written;
  }
}

const held = (id: string): Data => or_throw().db_instance()._local(id).raw;
