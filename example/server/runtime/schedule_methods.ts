/*
 * Turns the scheduling actions of a workflow into calls to the host: one planned run, a run for
 * each item of a list, a cancellation or a recurring event. The two that plan runs share
 * `appointment`, which gives event, due time, zone, language and depth, and add the parameters,
 * reduced to what the planner sees and then dehydrated. A list is worked through in pieces, so its
 * parameters come by a promise that the step waits for before it plans anything. Input that cannot
 * be planned or cancelled, such as an empty event, ends in an OwnerError.
 */
import { LEGACY_PARAM_ID } from '@/constants/core';
import { APIEvent_param_prefix } from '@/core/core_actions/utilities/generic_actions_utilities';
import { with_injected_thing } from '@/core/core_actions/utilities/injected_thing';
import { scheduled_event } from '@/core/core_actions/utilities/scheduled_event';
import { dehydrate_tree } from '@/db/hydrate';
import { appquery } from '@/lang/appquery';
import type { AuthorValue } from '@/lang/contracts/values';
import { eval_property } from '@/lang/evaluation/node_eval';
import { or_throw } from '@/lib';
import { isLiveVersion } from '@/shared/version_control/multiple_live_versions';
import { PromiseClass } from '@/u/shared/async/k_async';
import { OwnerError } from '@/u/shared/errors';
import { answer_of } from './called.ts';
import type { Planned } from './host.ts';
import type { ServerMethods, Step } from './methods.ts';
import { frequencies, next_time, zone_of } from './recurrence.ts';

/**
 * By name. Parameters of the planned workflow lie among the action's own settings and are told
 * apart by their prefix.
 */
type Properties = Record<string, AuthorValue>;

/** Items of a list that are looked at before others have their turn. */
const PIECE = 50;
/**
 * Accepted beside the real frequencies, but it never reaches `next_time`: the host gets null in
 * place of a plan.
 */
const NEVER = 'never';

const is_list = (value: AuthorValue): boolean => typeof value?.all === 'function';

/**
 * What the workflow is given is what its planner sees now: it may run without privacy rules, and a phone
 * can name any thing.
 */
function as_seen(value: AuthorValue): AuthorValue {
  // A thing whose `_type()` gives nothing becomes null. Texts, numbers and dates have no such
  // method and pass unchanged, and so does null itself.
  if (!is_list(value)) return value?._type && !value._type() ? null : value;
  return or_throw().db_instance().static_list(value.get_item_ktype_id(), value.all().map(as_seen));
}

const is_parameter = (name: string): boolean => name.startsWith(APIEvent_param_prefix);

/**
 * `properties` supplies the names, `value_of` the values. By default these are the values already
 * evaluated for the step; the list variant passes a reader that evaluates each name again for the
 * item at hand.
 */
const parameters_of = (
  properties: Properties,
  value_of = (name: string): AuthorValue => properties[name],
): Planned['parameters'] =>
  Object.fromEntries(
    Object.keys(properties)
      .filter(is_parameter)
      .map((name) => [
        name.slice(APIEvent_param_prefix.length),
        dehydrate_tree(as_seen(value_of(name))),
      ]),
  );

/** Apps name the properties in ways of their own: each is known by its kind of value. */
const own_value = (properties: Properties, is_it: (value: AuthorValue) => boolean): AuthorValue =>
  Object.entries(properties).find(([name, value]) => !is_parameter(name) && is_it(value))?.[1];

/**
 * Read while planning, so that the plan carries the zone and language of whoever planned it.
 */
function place_of_planner(): Pick<Planned, 'time_zone' | 'language'> {
  const { current_timezone, app_language } = or_throw();
  return { time_zone: current_timezone(), language: app_language() };
}

/** One that plans itself anew by mistake would never end, and write to people all the time. */
function next_depth({ action, context }: Step): number {
  const depth = context.recursive_depth + 1;
  const version = isLiveVersion(or_throw().app_version()) ? 'live' : 'test';
  const most = appquery.get_public_setting(`max_recursive_workflow_depth_${version}`);
  // With a limit of 3, a step at depth 2 plans one at depth 3, and a step at depth 3 throws
  // because 4 is more than 3. A missing setting means no limit.
  if (!most || depth <= Number(most)) return depth;
  const display = `${action.display()}: more than ${most} workflows have planned each other, so this one is not planned`;
  throw new OwnerError('recursive workflow', { display });
}

/**
 * Throws for an empty event or too great a depth, so callers make the appointment before they tell
 * the host anything.
 */
function appointment(step: Step): Omit<Planned, 'parameters'> {
  const { action, properties } = step;
  const event = scheduled_event(action);
  if (!event) {
    throw new OwnerError('missing API workflow', {
      display: `${action.display()}: the API workflow should not be empty`,
    });
  }
  // The first Date that is no parameter is the due time. Without one the workflow is due now.
  const date: Date | undefined = own_value(properties, (value) => value instanceof Date);
  return {
    event_id: event.id() as string,
    ...place_of_planner(),
    due: date?.getTime() ?? Date.now(),
    depth: next_depth(step),
  };
}

/** Goes on with the next piece when others have had their turn. */
function in_pieces<Item, Made>(items: Item[], make: (item: Item) => Made): PromiseClass<Made[]> {
  const all_made = new PromiseClass<Made[]>(undefined, 'a long list');
  const made: Made[] = [];
  function go_on(): void {
    try {
      // `made.length` is also the place to go on from: 120 items are cut at 0, 50 and 100, the
      // last piece holding 20. The slice is taken before the loop begins, so the pushes don't
      // shift it.
      for (const item of items.slice(made.length, made.length + PIECE)) made.push(make(item));
    } catch (error) {
      // Later pieces run from a callback, where a thrown error would not reach whoever waits for
      // the list.
      all_made.reject(error);
      return;
    }
    // An empty list resolves here on the first call, without a pause.
    if (made.length === items.length) {
      all_made.resolve(made);
      return;
    }
    // A timer ends the pause, so the event loop can serve other work between two pieces. Without
    // it a long list would hold up the whole process.
    const pause = new PromiseClass<void>(undefined, 'the turn of others');
    (or_throw().in_own_run?.(pause) ?? pause).callback(go_on);
    setTimeout(() => pause.resolve());
  }
  go_on();
  return all_made;
}

/**
 * An id has digits and nothing else once trimmed: " 42 " cancels 42, while null becomes an empty
 * text and is refused just as "abc" is.
 */
function cancel(id: unknown, { host }: Step): void {
  const text = String(id ?? '').trim();
  if (!/^\d+$/.test(text)) throw new OwnerError('Invalid API workflow id', { id: text });
  host.cancel_planned(text);
}

export const schedule_methods: ServerMethods = {
  schedule_api_event(step) {
    const planned = { ...appointment(step), parameters: parameters_of(step.properties) };
    // The host plans lists, so a single appointment goes in as a list of one and its id is taken
    // out again.
    return step.host.plan([planned])[0];
  },
  schedule_api_event_on_list(step) {
    const { action, properties, context, host, wait } = step;
    // Made once, so that the runs of one list share due time and depth.
    const planned = appointment(step);
    const type = action.get_static_property('type_of_list');
    const items: AuthorValue[] = own_value(properties, is_list)?.all() ?? [];
    // `wait` gives the finished array, although `in_pieces` returns a promise.
    const parameters = wait('what the workflows are given', () =>
      in_pieces(items, (item) => {
        // A parameter may speak of the current item, so its expression is evaluated with that item
        // injected instead of being read from the step's properties.
        const speaking_of_it = with_injected_thing(context, action.type(), type, () => item);
        return parameters_of(properties, (name) => eval_property(action, name, speaking_of_it));
      }),
    );
    const ids = host.plan(parameters.map((given) => ({ ...planned, parameters: given })));
    return or_throw().db_instance().static_list('text', ids);
  },
  cancel_scheduled_api_event: (step) => cancel(step.properties.scheduled_id, step),
  cancel_list_scheduled_api_events(step) {
    for (const id of step.properties.scheduled_ids?.all() ?? []) cancel(id, step);
  },

  set_recurring_event({ action, properties, context, host }) {
    const { recurring_event, workflow_thing, start_date } = properties;
    const frequency = String(properties.frequency ?? '').toLowerCase();
    const event = or_throw().app().event(recurring_event);
    // Holds the first complaint that applies, or false. A missing event is caught by the first
    // one, since undefined is not 'RecurringEvent'; `!event` below narrows the type.
    const fault =
      (event?.type() !== 'RecurringEvent' && 'the recurring event should not be empty') ||
      (![...frequencies, NEVER].includes(frequency) &&
        `“${frequency}” is no frequency; these are: ${frequencies.join(', ')}, ${NEVER}`);
    if (!event || fault) {
      throw new OwnerError('recurring event', { display: `${action.display()}: ${fault}` });
    }
    const event_id = event.id() as string;
    const thing = as_seen(workflow_thing);
    // A thing was named that the planner doesn't see, so nothing is changed and no error tells
    // him. Without any thing the event recurs on its own, with an undefined `thing_id`.
    if (workflow_thing && !thing) return;
    const thing_id: string | undefined = thing?._id?.();
    // Comes after the look at the thing, so that nobody ends the recurrence for a thing hidden
    // from him.
    if (frequency === NEVER) {
      host.set_recurring(event_id, thing_id, null);
      return;
    }
    const now = (context._current_date_time ?? new Date()).getTime();
    const recurs = { start: start_date?.getTime() ?? now, frequency, thing_id };
    host.set_recurring(event_id, thing_id, {
      event_id,
      recurs,
      ...place_of_planner(),
      parameters: { [LEGACY_PARAM_ID]: dehydrate_tree(thing) },
      // What begins at this very moment does so.
      due: next_time(recurs, zone_of(event, context), now - 1),
    });
  },

  api_return_data: ({ properties }) => answer_of(properties),
};
