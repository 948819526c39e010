import { MISSING_PLUGIN } from '@/constants/missing_plugin';
import type { FieldRecord } from '@/lang/contracts/fields';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import { Message } from '@/lang/evaluation/state_keys';
import * as ktypes from '@/lang/ktypes';
import type { CustomType } from '@/lang/types/CustomType';
import type { Action } from '@/lang/workflow/Action';
import { or_throw } from '@/lib';
import { ensure_kestro_error } from '@/u/shared/errors';
import { is_record } from '@/u/shared/k_object';
import type { Changes } from './update_thing';

type Properties = Record<string, AuthorValue>;

/** The field in which an action keeps what it changes. */
export const change_field_names = (
  prop_type: FieldRecord['prop_type'],
): Record<string, FieldRecord> => ({ changes: { prop_type } });

/** Begins the name of each parameter of a backend workflow. */
export const APIEvent_param_prefix = '_wf_param_';

const LIST_ACTIONS = ['add_list', 'remove_list', 'set_list'];

/**
 * Makes the changes under the name fit for `update_thing`: what is done to a list is given as the
 * list's items, and a field that is no list is simply set.
 */
export function make_pre_process_properties(
  prop_name: string,
  thing_ktype_id: string | null | undefined,
) {
  return (properties: Properties): Properties => {
    const type = custom_type_or_none(thing_ktype_id);
    properties[prop_name] ??= {};
    for (const change of Object.values(properties[prop_name] as Changes)) {
      if (!change) continue;
      const field = type?.field(change.key ?? '');
      const is_list = field?.exists() && !!ktypes.get(field.ktype()).inner();
      if (!is_list) delete change.action;
      if (change.action && LIST_ACTIONS.includes(change.action)) {
        change.value = items_of(change.value).map((item) =>
          is_list_value(item) ? items_of(item) : item,
        );
      }
    }
    return properties;
  };
}

export const pre_process_properties = (
  properties: Properties,
  prop_name: string,
  thing_ktype_id: string | null | undefined,
): Properties => make_pre_process_properties(prop_name, thing_ktype_id)(properties);

const is_list_value = (value: AuthorValue) =>
  Array.isArray(value) || typeof value?.all === 'function';
const items_of = (value: AuthorValue): AuthorValue[] =>
  Array.isArray(value) ? value : (value?.all?.() ?? []);

function custom_type_or_none(ktype_id: string | null | undefined): CustomType | null {
  try {
    return ktypes.get(ktype_id).custom_type();
  } catch {
    return null;
  }
}

/** Adds the values with which the fields of a new thing begin, where the author has set none. */
export function apply_default_fields(
  prop_name: string,
  ktype_id: AuthorValue,
  properties: Properties,
): Properties {
  const type = typeof ktype_id === 'string' ? installed_type(ktype_id) : null;
  if (!type?.exists()) return properties;
  properties[prop_name] ??= {};
  const changes: Changes = properties[prop_name];
  const set = new Set(Object.values(changes).map((change) => change?.key));
  // Removed entries leave gaps, so that the highest position counts.
  let position = Math.max(-1, ...Object.keys(changes).map(Number).filter(Number.isInteger));
  for (const { name, deleted, default_val } of type.default() ?? type.get_default_fields()) {
    if (deleted || set.has(name) || default_val == null) continue;
    position += 1;
    changes[position] = { key: name, value: default_val };
  }
  return properties;
}

/** A type may come from a plugin that the app has no longer. */
function installed_type(ktype_id: string): CustomType | null {
  try {
    return ktypes.get(ktype_id).custom_type();
  } catch (error) {
    if (ensure_kestro_error(error).message.includes(MISSING_PLUGIN)) return null;
    throw error;
  }
}

/** The frozen values of a thing that changes: new ones where they are known, null for those to read. */
export function get_data_to_refresh_for_change_action(
  to_change: AuthorValue,
  prior_ktype_id: string | null | undefined,
  changes: Changes | null | undefined,
): Record<string, AuthorValue> {
  if (!to_change && or_throw().kestro_version() >= 9) return {};
  const type = ktypes.get(prior_ktype_id);
  const key_of = (message: string) => Message({ prev: to_change, message, prior_ktype_id });
  const refreshed: Record<string, AuthorValue> = {};
  for (const change of Object.values(changes ?? {})) {
    if (!change?.key) continue;
    // As the field's operator gives it.
    const value = () =>
      type
        .get_message(change.key as string)
        .ret_ktype()
        .cast(change.value);
    refreshed[key_of(change.key)] = change.action ? null : value();
  }
  refreshed[key_of('Modified Date')] = null;
  return refreshed;
}

/** The stored fields of a copy; the others are its own. */
export function prepare_raw_thing_to_copy(raw: AuthorValue): AuthorValue {
  if (!is_record(raw)) return null;
  const {
    'Created By': _creator,
    'Created Date': _created,
    'Modified Date': _modified,
    Slug: _slug,
    authentication: _logins,
    ...fields
  } = raw as Properties;
  return fields;
}

export const sub_node_key_to_ktype = (
  type: KtypeObject | null | undefined,
  name: string | null | undefined,
): KtypeObject | null => (type && name ? type.get_message(name).ret_ktype() : null);

export function get_page(id_or_name: string): AuthorValue {
  const app = or_throw().app();
  return app.page(id_or_name) ?? app.get_page_by_name(id_or_name);
}

/** For web pages: the address that takes the workflow up again behind the action. */
export function get_resume_url(
  context: WorkflowRunContext,
  action: Action,
  server_workflow_terminated?: boolean,
): string {
  const { location, workflow } = or_throw();
  const url = new URL(location.my_location());
  const key = workflow.make_resume_key(context, action, server_workflow_terminated);
  if (key) url.searchParams.set('resume', key);
  return url.href;
}

/** The name by which the app's backend workflows list the event. */
export function get_run_mode_api_event_name(event_id?: string | null): string | undefined {
  const { is_edit_mode, derived } = or_throw();
  if (!event_id || is_edit_mode()) return undefined;
  const ids: Record<string, string> = derived('APIWFByName').content() ?? {};
  return Object.keys(ids).find((name) => ids[name] === event_id);
}
