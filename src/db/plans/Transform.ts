/*
 * Evaluates one message on each item of the input and gives the results as ids, one for each item
 * and in the same order. Positions therefore match, and the input can start at `from` directly.
 * Lookups on custom types go through `ask_things` with the bare ids; everything else is turned
 * into objects first and evaluated with the argument and properties.
 */
import type { DB, QueryNode } from '@/db/db';
import { array_to_ids } from '@/db/db_utils';
import { rehydrate_tree } from '@/db/hydrate';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { incremental_map } from '@/u/shared/incremental';
import type { PlanKind } from './plan_kind';

/** What an operator or field of their type gives for each item. */
export const Transform: PlanKind = {
  preserves_length: true,
  preserves_context: { sorted_above: true },
  get_ret_ktype: (plan) => message_of(plan).ret_ktype_id(plan._raw),
  fn(plan, from) {
    const { prev, _raw } = plan as Required<QueryNode>;
    const input = this.iterate(prev, from);
    const message = message_of(plan);
    const ktype_id = this.get_plan_ret_ktype(prev);
    const type = message.ret_ktype_id(_raw);
    if (message.is_lookup() && ktypes.get(ktype_id).custom_type()) {
      const name = `${ktype_id} ${message.name()} as ${type}`;
      const field = (thing: AuthorValue) =>
        array_to_ids(type, [message.evaluate_without_cast(thing)])[0];
      // `iterate` gives null at its end, where a batch function must give an empty list.
      return (count) => this.ask_things(name, input(count) ?? [], field);
    }
    // Worked out once for the whole iteration, not for each item or batch.
    const arg = rehydrate_tree(this, plan.arg, message.arg_ktype()?.id());
    const properties = properties_of(this, plan);
    return (count) => {
      const values = this.array_to_objects(prev, input(count) ?? [], true);
      const results = incremental_map(10, values, (value) =>
        message.evaluate_without_cast(value, arg, properties ?? undefined, _raw),
      );
      return array_to_ids(type, results);
    };
  },
};

/** Older queries name the type otherwise. */
const message_of = ({ ktype_id, value_id, message }: QueryNode) =>
  ktypes.get(ktype_id ?? value_id).get_message(message);

/** Those of `texts` are what somebody typed, whatever it looks like. */
function properties_of(db: DB, { properties, texts = [] }: QueryNode) {
  const rebuild = ([name, value]: [string, AuthorValue]) => [
    name,
    texts.includes(name) ? value : rehydrate_tree(db, value),
  ];
  // Missing properties stay missing instead of becoming an empty record.
  return properties && Object.fromEntries(Object.entries<AuthorValue>(properties).map(rebuild));
}
