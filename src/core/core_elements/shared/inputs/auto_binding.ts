import { error_of_saving } from '@/client/workflow/call_outcomes';
import { type ChangeRequest, post_change } from '@/client/workflow/unsaved_changes';
import { NO_USER } from '@/constants/db';
import { ERROR_SOURCES } from '@/constants/workflow';
import { type Changes, update_thing } from '@/core/core_actions/utilities/update_thing';
import { as_sought_now } from '@/core/core_elements/core_elements_utilities/sought_data';
import { tell_uncaught_error } from '@/core/core_events/uncaught_errors';
import type { ElementInstance } from '@/core/element_instance';
import { show_progress_line } from '@/core/status_bar';
import { _uid, is_other_user } from '@/db/current_uid';
import { encode_data } from '@/db/encode_data';
import { dehydrate_tree } from '@/db/hydrate';
import { type FieldEdits, fields_between, take_back } from '@/db/things/thing_cache';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { with_eval_node } from '@/lang/evaluation/eval_node_state';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { log, owner_error } from '@/logger';
import { run_once, wait_for_updates } from '@/u/shared/async/autorun';
import { misses_something, PromiseClass } from '@/u/shared/async/k_async';
import * as k_object from '@/u/shared/k_object';
import { record_of, type Shown, type Target } from './record';

/** Seconds that others wait for an edit, and that an alert may take to load. */
const TIMEOUT = 30;
/** Without a connection the thing for which words are meant may take hours to come. */
const UNTIL_IT_COMES = Infinity;

/** From this runtime version on, the server is told the device's time zone. */
const VERSION_TIMEZONE = 27;

export function get_input_autobind_thing(instance: ElementInstance, type_only = false): Target {
  const parent = instance.parent();
  const target = (type: string, get_thing: () => AuthorValue): Target =>
    type_only ? { type } : { type, thing: get_thing() };
  const type_of = (element: ElementInstance | null | undefined) =>
    element?.get_static_property('group_type');

  if (type_of(parent)) return target(type_of(parent), () => parent?.state('group_data'));
  if (parent?.element.type() === 'GroupItem') {
    return target(type_of(parent.parent()), () => parent.state('group_data'));
  }
  if (parent?.element.type() === 'TableCell') {
    const row = parent.parent();
    return target(type_of(row?.parent()), () => row?.state('group_data'));
  }
  const page_type = instance.element.root()?.get_static_property('page_item_type');
  return page_type ? target(page_type, () => or_throw().pageparam.get()) : {};
}

export function get_input_autobind_thing_field(instance: ElementInstance): AuthorValue {
  // What a view reads is kept for times without a connection.
  return with_eval_node(instance.element, () => {
    const shown = read_target(instance);
    if (!misses_something()) record_of(instance).shown = shown;
    return shown.value;
  });
}

function read_target(instance: ElementInstance): Shown {
  const target = get_input_autobind_thing(instance);
  return { ...target, value: read_field(target, instance.get_static_property('bind_field')) };
}

function read_field({ type, thing }: Target, field: string | null): AuthorValue {
  if (!type || !field || !thing?.exists()) return null;
  return ktypes.get(type).get_message(field).evaluate(thing);
}

const current_uid = (): string => _uid.dangerously_peek() ?? NO_USER;

/** By the data type of a field: the content formats whose values it takes. */
const type_content_format_mapping: Record<string, readonly string[]> = {
  number: ['int_number', 'float_number', 'currency', 'percentage'],
  geographic_address: ['geographic_address'],
  date: ['date', 'date_2'],
  file: ['text'],
  image: ['text'],
};

const may_write = (instance: ElementInstance, field_type: string): boolean => {
  if (field_type === 'text' || !instance.element.field('content_format')) return true;
  const format = instance.get_static_property('content_format');
  return !!k_object.own(type_content_format_mapping, field_type)?.includes(format);
};

/**
 * The thing for which words are meant that are typed at this moment: the one in sight or, where there
 * is none, the one on its way. Nothing unless the input is bound.
 */
export function present_target(instance: ElementInstance): Target | undefined {
  if (!instance.get_static_property('auto_binding')) return undefined;
  const found = run_once(UNTIL_IT_COMES, () => read_target(instance)).inspect();
  const present = found.state === 'fulfilled' ? found.value : undefined;
  const { shown } = record_of(instance);
  // Whoever is typing may not see yet what has come a moment ago.
  const is_late = !present || (instance.state('is_focused') && !is_same(present, shown));
  const last = shown?.thing && is_late ? shown : undefined;
  if (present?.thing && !last) return present;
  // A group inside of one that looks for its next thing still shows none.
  const sought = as_sought_now(() => get_input_autobind_thing(instance));
  const looked_up = run_once(UNTIL_IT_COMES, sought).inspect();
  const next = looked_up.state === 'fulfilled' ? looked_up.value : { sought };
  if (!last) return next;
  // Who adds to words means the thing that has them, though another has been chosen.
  const is_unsure = next.thing && !is_same(next, last) && is_nothing(last.value);
  return is_unsure ? { ...next, is_in_doubt: true } : last;
}

const is_same = (one: Target, other: Target | undefined): boolean =>
  k_object.compare(one.thing, other?.thing);

/** Also an unchecked box. */
const is_nothing = (value: AuthorValue): boolean =>
  value == null || value === '' || value === false;

/** Calls back if the input then shows another thing, once that has come, and the one that was meant, too. */
export function if_another_comes(
  instance: ElementInstance,
  meant: Target,
  callback: () => void,
): void {
  const read = () => ({ found: meant.sought?.() ?? meant, present: read_target(instance) });
  const tell = ({ found, present }: ReturnType<typeof read>) => {
    // What was looked for is known from now on.
    Object.assign(meant, { type: found.type, thing: found.thing, sought: undefined });
    if (meant.is_in_doubt || !is_same(found, present)) callback();
  };
  // What has come by now is seen in a moment.
  wait_for_updates(() => run_once(UNTIL_IT_COMES, read).then(tell).then(null, log));
}

/**
 * Writes a value that the user has given into the field to which the input is bound, if it is: of
 * the thing that is shown, unless another is given. Who vouches for the value skips the test whether
 * it is valid, and whether the field takes it.
 */
export function run_auto_binding(
  instance: ElementInstance,
  value: AuthorValue,
  skip_validity = false,
  given_target?: Target,
): void {
  if (!instance.get_static_property('auto_binding')) return;
  const field: string | null = instance.get_static_property('bind_field');
  const held = instance.state('value', undefined, true);
  const read = () => {
    const target = given_target?.sought?.() ?? given_target ?? get_input_autobind_thing(instance);
    const given = typeof value === 'function' ? value() : value;
    const is_valid = skip_validity || instance.element.E.content_validated?.(given, instance);
    return { ...target, old: read_field(target, field), is_invalid: is_valid === false, given };
  };
  const author = current_uid();
  const write = ({ type, thing, old, is_invalid, given }: ReturnType<typeof read>) => {
    if (given_target?.is_in_doubt) {
      show_field(instance, held);
      return;
    }
    if (is_invalid || !field || is_other_user(author, current_uid())) return;
    if (!type || !thing) {
      tell_owner(instance);
      return;
    }
    const field_type = ktypes.get(type).custom_type()?.field(field).ktype();
    if (!field_type) return;
    if (ktypes.get(field_type).equals(old, given)) {
      show_field(instance, held, { type, thing, value: given });
      return;
    }
    if (!skip_validity && !may_write(instance, field_type)) return;
    do_auto_binding(instance, thing, type, field, given, undefined, held);
  };
  const { all_sent_to_server } = or_throw().workflow;
  const sent = all_sent_to_server.make(TIMEOUT, 'run_aut_bonding', () => sent.turn());
  run_once(UNTIL_IT_COMES, read)
    .then(write)
    .then(null, log)
    .then(() => sent.turn());
}

/** The ids of inputs that look filled in and save nothing. */
const told = new Set<string>();

function tell_owner(instance: ElementInstance): void {
  const id = instance.element_id();
  if (told.has(id)) return;
  told.add(id);
  owner_error('What is filled in here is saved nowhere: nothing around the input shows a thing', {
    element_instance: instance,
  });
}

/**
 * Writes into the thing here, then on the server. The input shows the field again as soon as it holds
 * the value here: without a connection the reply may take hours, and workflows change the field meanwhile.
 */
export function do_auto_binding(
  instance: ElementInstance,
  thing: AuthorValue,
  type: string,
  field: string,
  value: AuthorValue,
  changes: Changes = { 0: { key: field, value } },
  held: AuthorValue = instance.state('value', undefined, true),
): PromiseClass<AuthorValue> {
  const db = or_throw().db_instance();
  const is_unsaved = db.local_changes.has(thing._id());
  const read = (): Record<string, AuthorValue> => db._local(thing._id()).raw ?? {};
  const before = read();
  let fields: FieldEdits | undefined;
  update_thing(thing, changes).callback((error) => {
    if (error != null) {
      log(error);
      return;
    }
    fields = fields_between(before, read());
    show_field(instance, held, { type, thing, value });
  });
  instance.state('currently_binding', true);
  const saved = save_changes(thing, type, changes, {
    fields: () => fields,
    is_secret: instance.is_secure(),
    order: {
      is_edit: true,
      // The server may have yet to make the thing, or an older edit may come after this one.
      waits_for: is_unsaved ? 'replies' : undefined,
      // Until the server tells of it.
      needs_replies: () => !db._local(thing._id()).is_outdated(),
    },
  });
  const record = record_of(instance);
  record.saving = saved;
  const end_wait = show_progress_line(saved);
  const { all_server_completed, all_changes_saved } = or_throw().workflow;
  all_server_completed.add_promise(saved);
  all_changes_saved.add_promise(saved);

  saved.callback((error, versions) => {
    end_wait();
    db.ensure_object_updates(versions);
    if (record.saving === saved) instance.state('currently_binding', false);
    if (error != null) {
      if (!take_back(db, thing._id(), fields)) db.flush(thing._id());
      tell_uncaught_error(error_of_saving(error), ERROR_SOURCES.ELEMENT);
    }
    show_field(instance, held);
    if (error == null && instance.get_static_property('show_alert_on_sucess')) {
      show_alert(instance);
    }
  });
  return saved;
}

/**
 * Follows the field again, unless the user has gone on and the input no longer holds what it `held`. That has
 * been `saved` and stays in sight until the next value comes.
 */
function show_field(instance: ElementInstance, held: AuthorValue, saved?: Shown): void {
  const record = record_of(instance);
  const is_held = k_object.compare(instance.state('value', undefined, true), held);
  if (record.typing || record.edit || !is_held) return;
  if (saved) record.shown = saved;
  if (instance.supports_message('reset_input')) instance.message('reset_input');
}

function save_changes(
  thing: AuthorValue,
  type: string,
  changes: Changes,
  more: Pick<ChangeRequest<unknown>, 'fields' | 'is_secret' | 'order'>,
): PromiseClass<AuthorValue> {
  const saved = new PromiseClass<AuthorValue>(undefined, `saving ${thing._id()}`);
  const { appname, app_version, db_instance, kestro_version, current_timezone } = or_throw();
  try {
    const items = [{ id: thing._id(), changes: dehydrate_tree(changes) }];
    const request = {
      appname: appname(),
      app_version: app_version(),
      temp_db: db_instance().cur_temp_db(),
      data: { type, items },
    };
    const zone = kestro_version() >= VERSION_TIMEZONE && { timezone_string: current_timezone() };
    const body = { ...encode_data(request, appname()), ...zone };
    post_change({
      uri: 'server://elasticsearch/modify',
      body,
      things: () => [thing._id()],
      ...more,
      cb: saved.make_cb(),
    });
  } catch (error) {
    saved.reject(error);
  }
  return saved;
}

/** How long an alert comes, stays and goes, in milliseconds. */
const pace = { fade_in: 500, hold: 500, fade_out: 500 };

function show_alert(instance: ElementInstance): void {
  const find = () => {
    const shown = instance.find_instance_by_id(instance.get_static_property('alert_element'));
    const own_message = evaluate_property(instance, 'alert_message');
    return { shown, message: own_message || (shown && evaluate_property(shown, 'text')) };
  };
  run_once(TIMEOUT, find).callback((error, found) => {
    if (error != null) log(error);
    else found?.shown?.message('show_alert', { ...pace, message: found.message });
  });
}
