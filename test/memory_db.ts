/** A database that holds its things in memory and answers searches as the app's server does. */
import { HYDRATE_STRING } from '../src/constants/hydration.ts';
import { plugins, providers } from '../src/core/core_ktypes/registry.ts';
import { DB, type QueryNode } from '../src/db/db.ts';
import { numeric } from '../src/db/plans/Numeric.ts';
import { pass_filter, sort_in_memory } from '../src/db/query_utils.ts';
import { StaticObject } from '../src/db/values/StaticObject.ts';
import type { KtypePlugin } from '../src/lang/contracts/ktype.ts';
import type { AuthorValue } from '../src/lang/contracts/values.ts';

class MemoryThing extends StaticObject {
  override dehydrate(): string {
    return HYDRATE_STRING + this._id();
  }
}

export class MemoryDB extends DB {
  readonly things = new Map<string, { type: string; data: AuthorValue }>();
  /** What the server was asked. */
  readonly asked: QueryNode[] = [];

  add(type: string, things: Record<string, AuthorValue>): void {
    for (const [id, data] of Object.entries(things)) this.things.set(id, { type, data });
  }
  override get(id: string): MemoryThing {
    const { type, data } = this.things.get(id) ?? {};
    return new MemoryThing(data ?? null, this, data && type, !!data, id);
  }
  override _local(id: string) {
    return { ready_key: { is_turned: () => true }, raw: this.things.get(id)?.data ?? null };
  }

  override iterate(plan: QueryNode, from = 0): ReturnType<DB['iterate']> {
    if (!plan.t.startsWith('Call')) return super.iterate(plan, from);
    this.asked.push(plan);
    const found = this.search(plan);
    const answer =
      plan.t === 'CallSearch'
        ? found.map((thing) => thing._id())
        : [plan.field ? numeric(plan.agg_fn, found.map(field_of(plan.field))) : found.length];
    let position = from;
    return (n = 10) => {
      const items = answer.slice(position, position + n);
      position += n;
      return items.length ? items : null;
    };
  }
  private search({ type, constraints, sorts_list }: QueryNode): MemoryThing[] {
    const things = [...this.things.keys()].map((id) => this.get(id));
    const found = things.filter(
      (thing) => thing._type() === type && pass_filter(thing, constraints, type),
    );
    return sort_in_memory(found, sorts_list ?? [], type);
  }
}

const field_of = (field: string) => (thing: MemoryThing) => thing.child(field).raw();

/** Users, and the data types of things given: each field under its name with the id of its type. */
export function add_thing_types(types: Record<string, Record<string, string>>): void {
  plugins.add('user', thing_type('user', {}));
  providers.add('custom', {
    get: (name) => thing_type(name, types[name] ?? {}),
    list: () => Object.keys(types),
    display: () => 'thing',
  });
}

const thing_type = (name: string, fields: Record<string, string>): KtypePlugin => ({
  name,
  get_message_names: () => Object.keys(fields),
  get_message: (field) => {
    const ret_ktype = fields[field];
    return ret_ktype ? { description: `'s ${field}`, ret_ktype, is_lookup: true } : null;
  },
  display: () => name,
  cast: (value) => value,
  equals: (a, b) => a?._id() === b?._id(),
  custom_type: () => ({
    fields: () => Object.keys(fields).map((field) => ({ name: () => field })),
  }),
});
