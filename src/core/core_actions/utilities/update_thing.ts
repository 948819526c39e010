import { ClientDBObject } from '@/db/values/ClientDBObject';
import type { EvalContext } from '@/lang/contracts/context';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_done_on_server } from '@/lang/evaluation/node_eval';
import * as ktypes from '@/lang/ktypes';
import { debug } from '@/logger';
import { action_update_thing } from '@/monitoring/investigations';
import { run_once } from '@/u/shared/async/autorun';
import { PromiseClass } from '@/u/shared/async/k_async';
import { timestamp } from '@/u/shared/dates';
import { UnexpectedError } from '@/u/shared/errors';
import { on_server } from '@/u/shared/run_environment';

/** One entry of what an action changes; the entries are called "0", "1" and so on. */
export interface FieldChange {
  key?: string;
  value?: AuthorValue;
  /** What happens to a list; absent, the field gets the value. */
  action?: string;
}
export type Changes = Record<string, FieldChange | null | undefined>;

/** Seconds that the thing, and values, may take to load. */
const TIMEOUT = 30;

/**
 * Writes the changes into the thing here, before the server has made them. A thing of another type
 * than `expected_type` stays as it is.
 */
export function update_thing(
  thing: AuthorValue,
  changes?: Changes | null,
  expected_type?: string | null,
  run: EvalContext = {},
): PromiseClass<void> {
  const updated = new PromiseClass<void>(undefined, `updating ${thing?._id?.()}`);
  if (typeof thing?.child !== 'function') {
    updated.resolve();
    return updated;
  }
  run_once(TIMEOUT, () => thing._type())
    .then<void>((type) => {
      const custom_type = ktypes.get(type).custom_type();
      if ((expected_type && expected_type !== type) || !custom_type) return undefined;
      return run_once(TIMEOUT, () => cast_changes(custom_type, changes ?? {})).then<void>(
        (cast) => {
          if (action_update_thing.active()) {
            const data = { id: thing._id(), changes, expected_type, type, cast };
            debug('update_thing processed values', data);
          }
          write_in_time(thing, cast, run);
        },
      );
    })
    .callback(updated.make_cb());
  return updated;
}

/**
 * When the thing comes, the server may be done with the run, and others may have changed what it has made: a
 * change written here then would hide that for good.
 */
function write_in_time(thing: AuthorValue, changes: CastChange[], run: EvalContext): void {
  if (!(thing instanceof ClientDBObject)) {
    write(thing, changes);
    return;
  }
  const { db, id } = thing;
  db._when_ready(id, () => {
    // No newer version is known. The thing is read again all the same, unless another change of it is on its way.
    if (is_done_on_server(run)) db.ensure_object_updates({ [id]: 0 });
    else write(thing, changes);
  });
}

export function update_modified_date(thing: AuthorValue): void {
  thing.child('Modified Date').set(timestamp());
}

interface CastChange {
  key: string;
  value: AuthorValue;
  action: string;
}

const by_position = ([a]: [string, unknown], [b]: [string, unknown]) => Number(a) - Number(b);

/** What names no field of the type is left out. */
function cast_changes(custom_type: AuthorValue, changes: Changes): CastChange[] {
  return Object.entries(changes)
    .sort(by_position)
    .flatMap(([, change]) => {
      const { key, value, action } = change ?? {};
      const field = key ? custom_type.field(key) : undefined;
      if (!key || !field?.exists()) return [];
      return { key, ...cast_change(ktypes.get(field.ktype()), value, action) };
    });
}

function cast_change(type: KtypeObject, value: AuthorValue, action: string | undefined) {
  const item_type = type.inner();
  const cast_item = (item: AuthorValue) => (item_type ? item_type.cast(item) : null);
  if (!action && !item_type) return { action: 'set', value: type.cast(value) };
  if (action === 'add' || action === 'remove') return { action, value: cast_item(value) };
  return { action: action || 'set_list', value: items_of(value).map(cast_item) };
}

/** Also of a list of the database. A value that is no list is the only item. */
function items_of(value: AuthorValue): AuthorValue[] {
  if (value == null) return [];
  if (typeof value.all === 'function') return value.all();
  return Array.isArray(value) ? [...value] : [value];
}

/**
 * Fields that get new values are written together: each write tells all who have read the thing. On a
 * server a field decides how it is written.
 */
function write(thing: AuthorValue, changes: CastChange[]): void {
  const is_plain = ({ key, action }: CastChange) =>
    Object.hasOwn(new_values, action) && !key.includes('.');
  if (!on_server() && thing instanceof ClientDBObject && changes.every(is_plain)) {
    const values = changes.map(({ key, action, value }) => [key, new_values[action]?.(value)]);
    thing.set({ ...Object.fromEntries(values), 'Modified Date': timestamp() });
    return;
  }
  for (const change of changes) apply(thing.child(change.key), change);
  update_modified_date(thing);
}

function apply(node: AuthorValue, { action, value }: CastChange): void {
  const write = Object.hasOwn(writers, action) ? writers[action] : undefined;
  if (!write) throw new UnexpectedError(`unrecognized action: ${action}`);
  write(node, value);
}

/** What a field gets, where that doesn't depend on what it has. */
const new_values: Record<string, (value: AuthorValue) => AuthorValue> = {
  set: (value) => value,
  set_list: (items) => items,
  clear_list: () => [],
};

const writers: Record<string, (node: AuthorValue, value: AuthorValue) => void> = {
  set: (node, value) => node.set(value),
  set_list: (node, items) => node.set(items),
  add: (node, item) => node.push(item),
  add_list: (node, items) => node.push_list(items),
  remove: (node, item) => node.remove(item),
  remove_list(node, items) {
    for (const item of items) node.remove(item);
  },
  clear_list: (node) => node.set([]),
};
