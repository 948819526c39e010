/*
 * Turns stored expressions into pairs of a value and the id of its data type. `evaluate` answers
 * literals itself and hands objects to `evaluate_chain`, which starts at a source and passes value
 * and type from operator to operator; arguments, properties and text entries come back into
 * `evaluate`. In reduce mode an injected value that is not supplied stays symbolic: its type id is
 * `REDUCED`, and what depends on it is rebuilt as an expression instead of being computed. Where
 * the context has a `frozen_state`, results go through `frozen_value` under a key.
 */
import { EVAL_TYPE, NV_MARKER } from '@/constants/hydration';
import { DETECT_FIELD_NAMES, MAX_EXPRESSION_DEPTH } from '@/constants/lang';
import { is_json_class } from '@/db/hydrate';
import { ensure_valid_location } from '@/geolocation/k_location';
import type { EvalContext } from '@/lang/contracts/context';
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import type { FieldNames } from '@/lang/contracts/fields';
import type { AuthorValue, EvaluationResult, StoredJSON } from '@/lang/contracts/values';
import { create_reduced, lit_eval_value, missing_datasource } from '@/lang/expression_utils';
import { property_entries, raw_to_child_names, visible_entries } from '@/lang/json/json_keys';
import { expand, S, shrink } from '@/lang/json/shrinks';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import * as logger from '@/logger';
import { OwnerError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import { as_text, is_unsafe, without_markup } from './address_text';
import { frozen_value } from './frozen_values';
import { append, join, REDUCED, REDUCED_MARKER } from './reduced_expressions';
import { report_change, report_undisplayable } from './reports';
import { Message } from './state_keys';

type Properties = Record<string, AuthorValue>;

/**
 * Shared by all evaluations in the module. This works because `evaluate` is synchronous and lowers
 * the count again even when something throws; awaiting in between would mix the counts of separate
 * evaluations.
 */
let depth = 0;

/**
 * The value of a stored expression and the id of its data type. `prev` and its type are what an
 * operator is applied to; an empty expression gives `default_value`. A value still loading, and any
 * error, is thrown on.
 */
export function evaluate(
  stored: StoredJSON,
  context: EvalContext,
  prev: AuthorValue = null,
  default_value: AuthorValue = null,
  prior_ktype_id?: string | null,
): EvaluationResult {
  if (stored == null) return [default_value, kestro_null];
  // Literals return before the depth is counted, so a literal inside the deepest permitted
  // expression still evaluates.
  if (typeof stored !== 'object') return [stored, lit_eval_value(typeof stored)];
  // Must stay ahead of the increment: a throw from here does not reach the `finally`, so the count
  // remains right.
  if (depth >= MAX_EXPRESSION_DEPTH) {
    throw new OwnerError('Expression is nested too deep', {
      display: 'This expression holds too many others inside each other to be evaluated.',
    });
  }
  depth += 1;
  try {
    // This route enters `evaluate` a second time and so uses two levels of depth for one
    // expression.
    if (is_unsafe(stored, context)) return as_text(evaluate(stored, without_markup(context)));
    return evaluate_chain(stored, context, prev, default_value, prior_ktype_id);
  } finally {
    depth -= 1;
  }
}

/** Operators follow each other in any number, so they are walked along, not descended into. */
function evaluate_chain(
  stored: StoredJSON,
  context: EvalContext,
  prev: AuthorValue,
  default_value: AuthorValue,
  prior_ktype_id: string | null | undefined,
): EvaluationResult {
  // A chain takes one level of depth however many operators it has.
  let link = stored;
  let value = prev;
  let ktype_id = prior_ktype_id;
  while (true) {
    const type = link[S.type];
    // The default applies when the whole expression is empty. An `Empty` reached after other links
    // gives null, and what came before it is dropped.
    if (type === 'Empty') return [link === stored ? default_value : null, kestro_null];
    const whole = wholes.get(type);
    if (whole) return whole(link, context);
    const result =
      type === 'Message'
        ? apply_operator(link, context, value, ktype_id)
        : read_source(type, link, context);
    // Operators further along are not evaluated, nor are their arguments.
    if (!result) return [null, kestro_null];
    const next = link[S.next];
    if (next == null) return result;
    if (typeof next !== 'object') return evaluate(next, context);
    // The type travels with the value, since the next operator is looked up by it.
    [value, ktype_id] = result;
    link = next;
  }
}

/** The kinds that no operator can follow. */
const wholes = new Map<
  string | null | undefined,
  (stored: StoredJSON, context: EvalContext) => EvaluationResult
>([
  [undefined, evaluate_object],
  [null, evaluate_object],
  ['TextExpression', evaluate_text],
  ['GeoAddress', (stored) => [ensure_valid_location(stored.val), 'geographic_address']],
]);

/** An operator that the type of the value lacks gives nothing, and ends the chain. */
function apply_operator(
  stored: StoredJSON,
  context: EvalContext,
  prev: AuthorValue,
  prior_ktype_id: string | null | undefined,
): EvaluationResult | undefined {
  const name = stored[S.name];
  // A symbolic value has no data type to look an operator up in, so `message` stays undefined and
  // the operator is kept for later.
  const is_symbolic = prior_ktype_id === REDUCED;
  const message = is_symbolic ? undefined : ktypes.get(prior_ktype_id).get_message(name);
  let arg: AuthorValue = null;
  let arg_ktype_id: string | undefined;
  // The operator may decide from `prev` alone that its argument is not needed. Then `arg` stays
  // null and no data is read for it.
  if (!message?.can_shortcircuit_args()?.(prev)) {
    // Of an operator that returns `sys.bool` just the yes or no goes on, not the argument, so the
    // argument is evaluated without the markup context.
    const is_test = context.becomes_markup && message?.ret_ktype(stored).id() === 'sys.bool';
    const own_context = is_test ? without_markup(context) : context;
    [arg, arg_ktype_id] = S.args in stored ? evaluate(stored[S.args], own_context) : [];
  }

  // Has to come before the test for a missing operator, because a symbolic `prev` has no `message`
  // either.
  if (is_symbolic || arg_ktype_id === REDUCED) {
    const is_logic = name === 'and_' || name === 'or_';
    // Both calls of `join` put the known side first: here it is `prev`, in the next line the
    // argument. When both sides are symbolic, the operator is appended like any other.
    if (is_logic && !is_symbolic) return join(name, prev, arg);
    if (is_logic && arg_ktype_id !== REDUCED) return join(name, arg, prev);
    return append_operator(stored, context, prev, prior_ktype_id, arg, arg_ktype_id);
  }
  if (!message || message.is_not_found()) return undefined;

  const _properties = message.properties_for_pre_evaluation({ _properties: stored[S.properties] });
  const own_context = name === 'filtered' ? without_markup(context) : context;
  const properties = evaluate_properties(_properties, own_context, message.field_names());
  if (properties === REDUCED_MARKER) {
    return append_operator(stored, context, prev, prior_ktype_id, arg, arg_ktype_id);
  }

  const type = message.ret_ktype(stored);
  if (!message.spec?.ret_ktype) logger.warn('message missing ret_ktype');
  else if (!type.plugin.cast) logger.warn('message has a ret_ktype that cannot cast');
  // A value marked as not valid becomes undefined and is not cast, whereas a missing result is
  // made null and is cast.
  const compute = () => {
    const value = message.evaluate_without_cast(prev, arg, properties, stored, context) ?? null;
    return is_not_valid(value) ? undefined : type.cast(value);
  };
  const { frozen_state } = context;
  // Without a frozen state, or when the operator declines one for this `prev`, the value is
  // computed at once and no key is built.
  if (!frozen_state || message.no_frozen_state({ prev })) return [compute(), type.id()];
  const additional = message.message_cache_id({ raw: stored, properties });
  // The key holds everything the result is told apart by, including the type of `prev`: equal
  // values of two types can mean different operators of the same name.
  const key = Message({ prev, arg, message: name, properties, additional, prior_ktype_id });
  const is_client_state = () => message.is_client_state((field: string) => properties[field]);
  return [frozen_value(frozen_state, key, context, type, is_client_state, compute), type.id()];
}

/** With their prefix. A text that is put together anew takes most of the time of its look-up. */
const full_names = new Map<string, `Datasource:${string}`>();

function find_source(name: string): DatasourcePlugin {
  const { load_plugin, plugin_prefixes } = or_throw();
  let full_name = full_names.get(name);
  if (full_name === undefined) {
    full_name = `${plugin_prefixes.datasource}${name}`;
    full_names.set(name, full_name);
  }
  return load_plugin(full_name, true) ?? missing_datasource(name);
}

function read_source(name: string, stored: StoredJSON, context: EvalContext): EvaluationResult {
  // An operator that goes through a list of its own supplies the items of that one.
  const is_symbolic = name === 'InjectedValue' && context.reduce_mode;
  // This object is the start of a symbolic chain; operators that follow see `REDUCED` and append
  // themselves to it.
  if (is_symbolic && !context.datasources?.injected_value) return [{ [S.type]: name }, REDUCED];
  const source = find_source(name);
  // `ArbitraryText` hands the markup context on to its properties; other sources evaluate theirs
  // without it.
  const own_context = name === 'ArbitraryText' ? context : without_markup(context);
  const properties = evaluate_properties(
    stored[S.properties],
    own_context,
    source.field_names ?? {},
  );
  if (properties === REDUCED_MARKER) {
    return [
      { [S.properties]: reduce_members(stored[S.properties], context), [S.type]: name },
      REDUCED,
    ];
  }

  // The type may depend on the evaluated properties, so it cannot be asked for before them.
  const ktype_id = source.get_runmode_ktype(stored, context, properties) ?? undefined;
  if (ktype_id === undefined && name !== 'Dehydrated') {
    logger.warn('Missing ret_ktype_id in data eval_data_source', { _raw: stored, type: name });
  }
  const type = ktypes.get(ktype_id);
  const compute = (key?: string | null) => {
    const value = source.evaluate(properties, context, type, stored) ?? null;
    if (is_not_valid(value)) return undefined;
    const cast = type.cast(value);
    // A cast that returns the very same value is not reported. The comparison is by identity, so
    // an equal but new object counts as a change.
    if (cast !== value) report_change(value, cast, { ktype_id, state_key: key, _raw: stored });
    return cast;
  };
  const { frozen_state } = context;
  if (!frozen_state) return [compute(), ktype_id];
  const key = source.get_unique_string(properties, context.element);
  const is_client_state = () => !!source.is_client_state?.((field: string) => properties[field]);
  const value = frozen_value(frozen_state, key, context, type, is_client_state, () => compute(key));
  return [value, ktype_id];
}

const is_not_valid = (value: AuthorValue) => !!value?.[NV_MARKER];

function evaluate_text(stored: StoredJSON, context: EvalContext): EvaluationResult {
  const entries = stored[S.entries];
  const parts: EvaluationResult[] = [];
  for (const name of raw_to_child_names(entries)) parts.push(evaluate(entries[name], context));
  // One symbolic part makes the whole text symbolic. The known parts are kept in reduced form, so
  // their values are not lost.
  if (parts.some(([, ktype_id]) => ktype_id === REDUCED)) {
    const reduced = parts.map(([value, ktype_id]) => create_reduced(value, ktype_id));
    return [{ [S.type]: 'TextExpression', [S.entries]: reduced }, REDUCED];
  }
  return [parts.map(([value, ktype_id]) => display(value, ktype_id, context)).join(''), 'text'];
}

function display(value: AuthorValue, ktype_id: string | undefined, context: EvalContext) {
  const type = ktypes.get(ktype_id);
  if (type.has_runmode_display()) return type.runmode_display(value, context);
  // A part without a value leaves a blank silently; a value whose type has no display leaves one
  // too, but is reported.
  if (ktype_id !== kestro_null) report_undisplayable();
  return '';
}

/** Keys are the author's: "__proto__" is an ordinary one. */
function evaluate_object(stored: StoredJSON, context: EvalContext): EvaluationResult {
  // Such an object is returned as it is, without looking at its members. Like the plain objects
  // below, it carries no type id.
  if (is_json_class(stored)) return [stored];
  const members: [key: string, value: AuthorValue, ktype_id?: string][] = [];
  for (const [key, part] of visible_entries<StoredJSON>(stored)) {
    members.push([key, ...evaluate(part, context)]);
  }
  if (members.some(([, , ktype_id]) => ktype_id === REDUCED)) {
    // The result is an expression again, so its keys stay in their stored form; they are expanded
    // below, where a finished value is returned.
    const reduced = members.map(([key, value, id]) => [key, create_reduced(value, id)]);
    return [Object.fromEntries(reduced), REDUCED];
  }
  // `Object.fromEntries` defines own properties. Plain assignment to "__proto__" would change the
  // prototype instead.
  return [Object.fromEntries(members.map(([key, value]) => [expand(key), value]))];
}

/**
 * The values of an expression's or a node's properties by field name, as far as its definition wants
 * them evaluated; the marker when one of them is symbolic.
 */
export function evaluate_properties(
  stored: StoredJSON,
  context: EvalContext,
  field_names: FieldNames,
): Properties {
  if (field_names === DETECT_FIELD_NAMES) return evaluate_all(stored, context);
  const values: Properties = {};
  for (const name of Object.keys(field_names)) {
    const { prop_type, default: default_value } = field_names[name] ?? {};
    // A skipped field is absent from the result, not null.
    if (prop_type === EVAL_TYPE.skip) continue;
    const stored_name = shrink(name);
    // A property that is not stored becomes null, for which `evaluate` gives the field's default.
    const expression = own(stored, stored_name) ?? null;
    if (prop_type === EVAL_TYPE.thunk) {
      // Evaluated at each call and not before, in the caller's context if one is given. The caller
      // has to expect the marker in place of a value.
      values[name] = (other_context: EvalContext = context) => {
        const [value, ktype_id] = evaluate(expression, other_context, null, default_value);
        return ktype_id === REDUCED ? REDUCED_MARKER : value;
      };
      continue;
    }
    const result = evaluate(expression, context, null, default_value);
    context.on_property_evaluation?.(name, result[0]);
    // Recorded before the test below, so that `reduce_members` finds the symbolic part as well as
    // the known ones before it.
    context.reduced_parts?.set(expression, result);
    // Fields after this one are not evaluated here.
    if (result[1] === REDUCED) return REDUCED_MARKER;
    values[name] = result[0];
  }
  return values;
}

/**
 * Takes the names from what is stored, so there are no defaults, skipped fields or thunks; a
 * missing `stored` gives an empty object.
 */
function evaluate_all(stored: StoredJSON, context: EvalContext): Properties {
  const values: [string, AuthorValue][] = [];
  for (const [key, expression] of property_entries<StoredJSON>(stored ?? {})) {
    const result = evaluate(expression, context);
    context.reduced_parts?.set(expression, result);
    if (result[1] === REDUCED) return REDUCED_MARKER;
    values.push([expand(key), result[0]]);
  }
  return Object.fromEntries(values);
}

/**
 * Keeps an operator that cannot be computed yet as a link behind `prev`. Since the result is
 * `REDUCED` again, every operator after it takes the same path, and the chain grows in its
 * original order.
 */
function append_operator(
  stored: StoredJSON,
  context: EvalContext,
  prev: AuthorValue,
  prior_ktype_id: string | null | undefined,
  arg: AuthorValue,
  arg_ktype_id: string | undefined,
): EvaluationResult {
  // Properties and arguments are added if the stored operator has them, so the copy evaluates
  // later like the original.
  const operator = {
    [S.name]: stored[S.name],
    ...(stored[S.properties] && { [S.properties]: reduce_members(stored[S.properties], context) }),
    ...(S.args in stored && { [S.args]: create_reduced(arg, arg_ktype_id) }),
    [S.type]: 'Message',
  };
  return [append(create_reduced(prev, prior_ktype_id ?? undefined), operator), REDUCED];
}

/**
 * Takes what `evaluate_properties` has found out before it met a symbolic part: to evaluate that
 * again at every level would take twice as long for each. What is empty is left out, so that it has
 * its default again.
 */
function reduce_members(stored: StoredJSON, context: EvalContext): StoredJSON {
  const members: [string, StoredJSON][] = [];
  for (const [key, expression] of property_entries<StoredJSON>(stored ?? {})) {
    if (expression == null || expression[S.type] === 'Empty') continue;
    // Found by the identity of the expression object, not by its content. With ten levels,
    // evaluating twice at each would mean 1024 evaluations of the innermost part.
    const known = context.reduced_parts?.get(expression);
    // Reached for properties behind the first symbolic one and for thunks, which have no recorded
    // result.
    const [value, ktype_id] = known ?? evaluate(expression, context);
    members.push([key, create_reduced(value, ktype_id)]);
  }
  return Object.fromEntries(members);
}
