import are_equal from 'fast-deep-equal';
import type { AuthorValue } from '@/lang/contracts/values';
import {
  DependencyClass,
  has_needed_reader,
  register_dependency,
  tell_readers,
  unlinkSub,
} from '@/u/shared/async/dependency_new';
import {
  type Link,
  ReactiveGlobalState,
  type Source,
  type Subscriber,
} from '@/u/shared/async/reactive_state_new';
import { tell } from '@/u/shared/async/telling';
import { get_or_make } from '@/u/shared/get_or_make';
import { extract_from_object } from '@/u/shared/k_object';
import type { DB } from '../db';

/*
 * Whoever has read a field of a thing runs again when that field has another value. A view shows a
 * dozen fields of one thing, and most edits change a single one.
 */

const present = new DependencyClass();

/**
 * For whoever asks what time it is. He runs again with each change of a thing of which he has read a
 * field, whichever it is: it is later by then.
 */
export const read_present = (): void => present.register();

function has_read_present({ deps }: Subscriber): boolean {
  for (let link = deps; link; link = link.nextDep) if (link.dep === present) return true;
  return false;
}

type Path = readonly string[];
/** Undefined while nobody can tell. */
type Data = Record<string, AuthorValue> | null | undefined;

export class ThingFields {
  private readonly db: DB;
  private readonly things = new Map<string, FieldsOfThing>();

  constructor(db: DB) {
    this.db = db;
  }

  register(id: string, path: Path): void {
    get_or_make(this.things, id, () => {
      const thing = this.db._local(id);
      const data = () => (thing.error ? undefined : (thing.raw as Data));
      const fields = new FieldsOfThing(data, () => this.things.delete(id));
      register_dependency(thing.dependency as Source, fields);
      return fields;
    }).register(path);
  }
  forget(id: string): void {
    this.things.get(id)?.end();
  }
}

/** Hears of each change of its thing. */
class FieldsOfThing implements Subscriber {
  deps: Link | null = null;
  depsTail: Link | null = null;
  readonly recomputing = false;
  private readonly fields = new Map<string, Field>();
  private readonly data: () => Data;
  private readonly on_end: () => void;

  constructor(data: () => Data, on_end: () => void) {
    this.data = data;
    this.on_end = on_end;
  }

  register(path: Path): void {
    const name = path.length === 1 ? (path[0] as string) : path.join('.');
    get_or_make(this.fields, name, () => new Field(path, this.data)).register();
  }
  needed(): boolean {
    return [...this.fields.values()].some(has_needed_reader);
  }
  /** Whoever has read it reads it anew, if he ever runs again. */
  end(): void {
    for (const field of this.fields.values()) tell_readers(field, 3);
    unlinkSub(this.deps);
    this.on_end();
  }
  _invalidate(): void {
    for (const [name, field] of this.fields) {
      if (field.subs) field.may_have_changed();
      else this.fields.delete(name);
    }
    if (this.fields.size) return;
    unlinkSub(this.deps);
    this.on_end();
  }
}

class Field implements Source {
  subs: Link | null = null;
  subsTail: Link | null = null;
  private readonly path: Path;
  private readonly data: () => Data;
  /** The thing's data as all readers have seen them. */
  private seen: Data;
  private is_unsure = false;

  constructor(path: Path, data: () => Data) {
    this.path = path;
    this.data = data;
  }

  register(): void {
    this.updateIfNecessary();
    const data = this.data();
    if (!this.subs) this.seen = data;
    else if (this.seen !== data) this.seen = undefined;
    register_dependency(this);
  }
  may_have_changed(): void {
    this.is_unsure = true;
    ReactiveGlobalState.batch(() => {
      for (let link = this.subs; link; link = link.nextSub) {
        tell(link.sub, has_read_present(link.sub) ? 3 : 1);
      }
    });
  }
  updateIfNecessary(): void {
    if (!this.is_unsure) return;
    this.is_unsure = false;
    const { seen } = this;
    this.seen = this.data();
    if (!this.is_same(seen, this.seen)) tell_readers(this, 2);
  }
  private is_same(before: Data, now: Data): boolean {
    if (before === undefined || now === undefined) return false;
    return are_equal(extract_from_object(before, this.path), extract_from_object(now, this.path));
  }
}
