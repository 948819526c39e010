/*
 * Decides in memory whether one thing meets a search constraint. An and/or constraint recurses
 * into its subs and an expression constraint is evaluated against the thing, while any other
 * becomes a test function that gets the thing's stored value, or its email addresses. The test is
 * built once for each constraint object and shared by all things, whereas values are read through
 * the recall that the caller passes down. Stored values come from the id, the whole record, an
 * option's attribute, a raw field or an evaluated operator, in that order of preference.
 */
import { ADVANCED_SEARCH_CONSTRAINT, ALL_DB_FIELDS, UNIQUE_ID } from '@/constants/special_keys';
import { ensure_valid_location } from '@/geolocation/k_location';
import type { Message } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_api_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import * as logger from '@/logger';
import { OwnerError, UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { own } from '@/u/shared/k_object';
import { dehydrate_tree, from_json, is_json_class } from '../hydrate';
import {
  all_search_constraints,
  EMAIL_CONSTRAINTS,
  type StoredTest,
} from '../search_constraint_defs';
import type { SearchConstraint } from '../search_constraints';
import { evaluate_for_item, type Recall, read_anew } from './item_expression';

type Id = string | null | undefined;

/** Whether the thing passes every constraint. */
export const pass_filter = (thing: AuthorValue, constraints: SearchConstraint[], ktype_id?: Id) =>
  constraints.every((constraint) => local_constrain(thing, constraint, ktype_id));

/**
 * Whether the thing passes the constraint: a thing, literal data that behaves as one, or a value of
 * an outside API. `ktype_id` is the searched type.
 */
export function local_constrain(
  thing: AuthorValue,
  constraint: SearchConstraint,
  ktype_id?: Id,
  recall: Recall = read_anew,
): boolean {
  // 0, "" and "no" are items like all others.
  if (thing == null) return false;
  // A thing that has a _type method but gets no type from it fails every constraint, even one that
  // tests for absence. Literals and API values without the method go on.
  if (typeof thing._type === 'function' && !thing._type()) return false;
  const { key, constraint_type = '' } = constraint;
  if (key === ADVANCED_SEARCH_CONSTRAINT)
    return passes_expression(thing, constraint, ktype_id, recall);
  const passes = (sub: SearchConstraint) => local_constrain(thing, sub, ktype_id, recall);
  if (constraint_type === 'or') return joined(constraint).some(passes);
  if (constraint_type === 'and') return joined(constraint).every(passes);
  // And/or constraints have returned by now, so their types need no entry among the tests. The
  // cache goes by object identity: a constraint that is changed after its first use keeps its old
  // test.
  const test = get_or_make(tests, constraint, () => test_of(constraint));
  // The key plays no part here: one matching address among all of the user's is enough.
  if (EMAIL_CONSTRAINTS.has(constraint_type)) return emails_of(thing).some(test);

  const has_fields = typeof thing.child === 'function' || is_api_type(ktype_id);
  if (!has_fields && !options_of(ktype_id)) return false;
  // The name holds the type and the key but not the thing, so a recall that keeps values must
  // belong to a single thing.
  const stored = recall(`${ktype_id} ${key}`, () => stored_value(thing, key ?? '', ktype_id));
  return test(
    constraint_type === 'geographic_search' ? ensure_valid_location(stored, true) : stored,
  );
}

/** Each serves all things that are held against its constraint. */
const tests = new WeakMap<SearchConstraint, StoredTest>();

function test_of(constraint: SearchConstraint): StoredTest {
  const { constraint_type = '', value } = constraint;
  const test = all_search_constraints.get(constraint_type);
  if (!test) throw new UnexpectedError(`bad constraint type ${constraint_type}`, { constraint });
  if (constraint_type !== 'geographic_search') return test(value);
  // The spread makes a copy, so the constraint keeps the origin it was given. The origin gets the
  // same location check as the stored value in local_constrain.
  return test({ ...value, origin_address: ensure_valid_location(value?.origin_address, true) });
}

function joined(constraint: SearchConstraint): SearchConstraint[] {
  const { constraint_type, opts } = constraint;
  if (opts?.length) return opts;
  // An empty list would not fail by itself: every() on it is true and would let all things pass,
  // some() is false and would hide them all.
  throw new UnexpectedError(`assertion: ${constraint_type} must have at least one sub`, {
    c: constraint,
  });
}

function passes_expression(
  thing: AuthorValue,
  { self, value }: SearchConstraint,
  ktype_id: Id,
  recall: Recall,
): boolean {
  const obj_type = thing._type?.();
  const own_type = self ?? obj_type;
  // A mismatch is only logged. The expression still runs under self, or else the thing's type, and
  // falls back to the searched type when neither is there.
  if (own_type && own_type !== ktype_id) {
    logger.debug('different ktype_id in injected datasource constraint', {
      self,
      obj_type,
      ktype_id,
    });
  }
  return !!evaluate_for_item(value, thing, own_type ?? ktype_id ?? 'null', recall);
}

/** The address a user signed up with and those of outside accounts. */
function emails_of(user: AuthorValue): AuthorValue[] {
  const accounts = user.child?.('authentication').raw();
  return ['email', ...or_throw().app().get_oauth_providers()].map(
    (account) => own<AuthorValue>(accounts, account)?.email,
  );
}

/** What a constraint on the key tests, in stored form. */
function stored_value(thing: AuthorValue, key: string, ktype_id: Id): AuthorValue {
  if (key === UNIQUE_ID && typeof thing._id === 'function') return thing._id();
  // The text that is searched is JSON, so it holds property names as well as values.
  if (key === ALL_DB_FIELDS) return JSON.stringify(thing.raw?.() ?? thing);
  const options = options_of(ktype_id);
  if (options) return options.value(thing).attr(key);
  const message = ktype_id ? ktypes.get(ktype_id).get_message(key) : undefined;
  if (typeof thing.child !== 'function') {
    if (message && !message.is_not_found()) return evaluated(thing, key, message);
    throw new OwnerError('Filtering on this type of thing is currently not supported', {
      key,
      ktype_id,
    });
  }
  // Some fields have no operator: whether a user has signed up.
  if (!message || message.is_not_found()) return raw_field(thing, key);
  // A lookup of true means the field has the key's own name, a string names another field, and
  // anything falsy means the value has to be computed.
  const lookup = message.is_lookup();
  if (!lookup) return evaluated(thing, key, message);
  const raw_val = raw_field(thing, lookup === true ? key : lookup);
  if (message.ret_ktype().option_set()) check_option(thing, key, message, raw_val);
  return raw_val;
}

const options_of = (ktype_id: Id) => (ktype_id ? ktypes.get(ktype_id).option_set() : null);

function raw_field(thing: AuthorValue, key: string): AuthorValue {
  // Undefined becomes null, so that tests meet one form of missing value here.
  const val = thing.child(key).raw() ?? null;
  if (!is_json_class(val)) return val;
  const value = from_json(thing.db, val);
  if (typeof value.all === 'function') return dehydrate_tree(value.all());
  logger.error('JSON class value is not handled', { val });
  return val;
}

function evaluated(thing: AuthorValue, key: string, message: Message): AuthorValue {
  const context = { constraint_messsage: key };
  const value = message.evaluate_without_cast(thing, null, {}, undefined, context);
  return dehydrate_tree(typeof value?.all === 'function' ? value.all() : value);
}

/** An option that the field's operator reads otherwise than it is stored hides things from lists. */
function check_option(thing: AuthorValue, lookup_key: string, message: Message, raw_val: unknown) {
  // Null stands in for undefined as in raw_field, else an empty field would be logged as a
  // mismatch. The result only goes to the log: stored_value returns the raw value either way.
  const msg_val = evaluated(thing, lookup_key, message) ?? null;
  if (JSON.stringify(msg_val) === JSON.stringify(raw_val)) return;
  logger.info('Local constrain value mismatch', { raw_val, msg_val, lookup_key });
}
