import { NO_USER } from '@/constants/db';
import { DB, type Pull, type QueryNode } from '@/db/db';
import { ClientDBNode } from '@/db/values/ClientDBNode';
import { ClientDBObject } from '@/db/values/ClientDBObject';
import type { DataSources } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { ExpectedError } from '@/u/shared/errors';
import type { Change, Fields } from '../data/store.ts';
import type { Host } from './host.ts';
import { weighed } from './in_time.ts';

type Raw = Record<string, AuthorValue>;

/** They say themselves of which type their things are. */
const TOLD_LISTS = new Set(['Static', 'NodeList', 'Concat', 'Cast']);

/** The app's data as the store has them: every question is answered at once. */
abstract class StoreDB extends DB {
  override readonly DBNODE = ClientDBNode;
  override readonly DBOBJECT = ClientDBObject;
  readonly host: Host;
  protected abstract readonly sees_all: boolean;

  constructor(host: Host) {
    const { appname, app_version } = or_throw();
    super(undefined, appname(), app_version(), false);
    this.host = host;
  }

  elasticsearch(
    command: string,
    body: object,
    callback: (error: unknown, reply?: AuthorValue) => void,
  ): void {
    let reply: unknown;
    try {
      reply = this.host.ask_database(command, body, this.sees_all);
    } catch (error) {
      callback(error);
      return;
    }
    callback(null, reply);
  }
  /** A phone may name things of other types as the items of a list, which are none, or texts without end. */
  override iterate(plan: QueryNode, from = 0): Pull {
    // What things have in their fields is there already.
    if (plan.t === 'Transform' && !ktypes.get(plan.ktype_id).custom_type()) {
      return this.one_by_one(plan, from);
    }
    const pull = super.iterate(plan, from);
    const type = TOLD_LISTS.has(plan.t) ? ktypes.get(this.get_plan_ret_ktype(plan)) : undefined;
    if (!type?.custom_type()) return pull;
    if (plan.t === 'NodeList') {
      return this.get_plan_ret_ktype({ ...plan, type: undefined }) === type.id()
        ? pull
        : () => null;
    }
    const own = (id: AuthorValue) => (id && type.cast(this.get(id)) ? id : null);
    return (count) => pull(count)?.map(own) ?? null;
  }
  /** What is made of one item is weighed before the next one's turn. The items themselves are read in pieces. */
  private one_by_one(plan: QueryNode, from: number): Pull {
    const prev = plan.prev as QueryNode;
    const ktype_id = this.get_plan_ret_ktype(prev);
    const read = this.iterate(prev, from);
    const make = (item: AuthorValue) =>
      super.iterate({ ...plan, prev: { t: 'Static', ktype_id, data: [item] } })()?.[0];
    return (count) => read(count)?.map((item) => weighed(make(item))) ?? null;
  }
  /** To ask for columns changes no type, whatever a phone says. */
  override get_plan_ret_ktype(plan: QueryNode): string {
    return super.get_plan_ret_ktype(plan.t === 'Columns' && plan.prev ? plan.prev : plan);
  }
  execute_with_dependency(query: QueryNode, from?: number, n?: number): AuthorValue[] {
    return this.execute_query(query, from, n);
  }
  /** Reads what was written since. */
  forget(): void {
    this._locals.clear();
    this.result_cache.clear();
    this.local_changes.clear();
  }

  /** Phones tell their server where the app asks. */
  override get_current_search_path_for_plan(): string {
    return '';
  }

  // Nobody waits for news.
  register_call_dependency(): void {}
  invalidate_call_dependency(): void {}
  schedule_discard_errors(): void {}
  notify_maybe_invalid(): void {}
  local_item_updated(): void {}
  thing_is_read(): void {}
  watch_topic = () => () => {};
}

/**
 * Expressions read what the user may see. What actions change, they change in the whole thing. One
 * that no role shows to the user has no type, and so they leave it alone: his phone may name any.
 */
export class SeenDB extends StoreDB {
  override readonly DBNODE = SeenNode;
  protected readonly sees_all: boolean;
  readonly whole: WholeDB;
  /** The run goes on with what it has made, whoever sees that. */
  private readonly made = new Set<string>();

  /** `sees_all`: whatever the app's privacy rules say. */
  constructor(host: Host, sees_all = false, whole = new WholeDB(host)) {
    super(host);
    this.sees_all = sees_all;
    this.whole = whole;
  }
  override create(type: string, data?: Raw | null, id?: string): ClientDBObject {
    const thing = this.whole.create(type, data, id);
    this.made.add(thing.id);
    return thing;
  }
  override _delete_local(id: string): void {
    this.whole._delete_local(id);
  }
  override _get_type(id: string): string | undefined {
    return super._get_type(id) ?? (this.made.has(id) ? this.whole.get(id)._type() : undefined);
  }
}

/** One thing as it was at some moment. Whatever it leads to, and what is changed in it, is of today. */
class PastDB extends SeenDB {
  private readonly id_of_thing: string;
  private readonly today: SeenDB;

  constructor(today: SeenDB, id: string, type: string, data: Fields) {
    super(today.host, true, today.whole);
    this.today = today;
    this.id_of_thing = id;
    this._set_data(id, data, type, 1);
  }
  override get_object(id: string): ClientDBObject {
    return id === this.id_of_thing ? super.get_object(id) : this.today.get_object(id);
  }
}

/** What a workflow reads that answers a change: the thing, and what it was before. */
export function changed_things(db: SeenDB): DataSources {
  const changed = (when: 'now' | 'before') => () => {
    const { id, type, [when]: data } = db.host.changed_thing() ?? {};
    if (!id || !type || !data) return null;
    const thing = new PastDB(db, id, type, data).get(id);
    return when === 'before' ? Object.assign(thing, { is_past: true }) : thing;
  };
  const type = () => db.host.changed_thing()?.type ?? kestro_null;
  return {
    current_data_item: changed('now'),
    current_data_item_ktype: type,
    old_data_item: changed('before'),
    old_data_item_ktype: type,
  };
}

class SeenNode extends ClientDBNode {
  private get whole(): ClientDBNode {
    return (this.db as SeenDB).whole.get_node(this.key());
  }
  override set(value: AuthorValue): void {
    this.whole.set(value);
  }
  override push_list(values: AuthorValue[]): void {
    this.whole.push_list(values);
  }
  override remove(value: AuthorValue): void {
    this.whole.remove(value);
  }
}

/** The store sets these. */
const OWN_FIELDS = ['_id', 'Created Date', 'Modified Date'];

/** Holds what an action changes until all of it is written at once. */
class WholeDB extends StoreDB {
  protected readonly sees_all = true;

  override create(type: string, data?: Raw | null, id?: string): ClientDBObject {
    // The phone draws the id too: it could name a thing that is somebody else's.
    if (id && this.get(id).exists()) throw new ExpectedError('There is a thing of that id', { id });
    return super.create(type, data, id);
  }
  override _delete_local(id: string): void {
    if (this.get(id).exists()) super._delete_local(id);
  }
  /** The data of a visitor are on his phone. */
  override _set_local(id: string, path: readonly string[] | undefined, value: AuthorValue): void {
    if (id !== NO_USER) super._set_local(id, path, value);
  }

  write(): void {
    const changes = [...this.local_changes].flatMap((id): Change[] => {
      const { type, raw } = this._local(id);
      return type ? [{ id, type, changes: raw ? this.changed_fields(id, raw) : null }] : [];
    });
    if (changes.length) this.host.write(changes);
    this.forget();
  }
  private changed_fields(id: string, raw: Raw): Raw {
    const { _source = {} } = this.host.ask_database('get', { id }, true) as { _source?: Raw };
    const text = (value: unknown) => JSON.stringify(value ?? null);
    return Object.fromEntries(
      Object.entries(raw)
        .filter(
          ([name, value]) => !OWN_FIELDS.includes(name) && text(value) !== text(_source[name]),
        )
        .map(([name, value]) => [name, value ?? null]),
    );
  }
}
