/*
 * Reads the list stored in a field of one thing and gives it out in batches, with references
 * turned into ids. The stored list is taken once, when the plan starts, and then converted bit by
 * bit as more is asked for. What has been converted stays in `held`, where `position` marks how
 * far the caller has got and `looked_at` how far the stored list has been examined.
 */
import { HYDRATE_STRING } from '@/constants/hydration';
import type { DB, QueryNode } from '@/db/db';
import { coerce_to_integer } from '@/db/db_utils';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_list, kestro_null, list_element_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { UnexpectedError } from '@/u/shared/errors';
import type { PlanKind } from './plan_kind';

/** The list that a field of a thing holds. */
export const NodeList: PlanKind = {
  get_ret_ktype(plan) {
    if (plan.type) return plan.type;
    const type = thing_of(this, plan)._type();
    // A thing without a type gives the null type, as there is no field to look up.
    return type ? item_type(ktypes.get(type).get_message(plan.field).ret_ktype_id()) : kestro_null;
  },
  fn(plan, from) {
    const stored = thing_of(this, plan).child(plan.field).raw() ?? [];
    if (!Array.isArray(stored)) throw new UnexpectedError('NodeList called on bad field', { plan });
    const type = this.get_plan_ret_ktype(plan);
    // In a list of texts, one that looks like a reference must stay text, so conversion is
    // skipped.
    const of_texts = type === 'text';
    // The field may have held other values before its type was changed.
    const may_be_held = ktypes.get(type).custom_type() ? is_id : () => true;
    const held: AuthorValue[] = [];
    // Counts kept items, not stored ones. The items before `from` are therefore converted too, to
    // learn which of them drop out.
    let position = from;
    let looked_at = 0;
    return (count) => {
      const target = coerce_to_integer(position + (count ?? this.GET_BATCH_SIZE));
      // A few more than are missing, since things that are gone drop out.
      while (held.length < target && looked_at < stored.length) {
        // With 10 missing, 12 are examined. With 1 missing, the floor of 1.2 is still 1, so the
        // loop moves on each time.
        const end = looked_at + Math.floor((target - held.length) * 1.2);
        for (const item of stored.slice(looked_at, end)) {
          const kept = of_texts ? item : convert(this, item);
          if (kept != null && may_be_held(kept)) held.push(kept);
        }
        looked_at = end;
      }
      // With a count, surplus items wait in `held` for the next call; without one, everything held
      // past `position` goes out.
      const items = held.slice(position, count === undefined ? undefined : target);
      position += items.length;
      return items;
    };
  },
};

const is_id = (item: AuthorValue) => typeof item === 'string' && item !== '';

function thing_of(db: DB, plan: QueryNode): AuthorValue {
  if (!plan.id) throw new UnexpectedError('NodeList missing id', { plan });
  return db.get(plan.id);
}

function item_type(field_type: string): string {
  if (field_type === kestro_null) return kestro_null;
  // A range counts as a list of its ends, so its items have the plain type.
  if (field_type === 'date_range') return 'date';
  if (field_type === 'number_range') return 'number';
  if (is_list(field_type)) return list_element_type(field_type);
  throw new UnexpectedError(`NodeList has non-list value for field: ${field_type}`);
}

/** A reference as the thing's id, or null when the thing is known to be gone. */
function convert(db: DB, item: AuthorValue): AuthorValue {
  if (typeof item !== 'string' || !is_thing_reference(item)) return item;
  const id = item.slice(HYDRATE_STRING.length);
  // Registered before the look-up, so the dependency exists even when the thing is gone and the
  // item drops out.
  db._register_dependency(id);
  // Only null means gone; with another raw value, undefined included, the id is kept.
  return db._local(id).raw === null ? null : id;
}

/**
 * Text over 200 characters, or with StaticNode or StaticObject anywhere in it, does not count as a
 * reference, and `convert` returns it unchanged.
 */
const is_thing_reference = (text: string) =>
  text.startsWith(HYDRATE_STRING) && text.length <= 200 && !/StaticNode|StaticObject/.test(text);
