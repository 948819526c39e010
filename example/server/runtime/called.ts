import { HYDRATE_STRING } from '@/constants/hydration';
import { convert_api_call_to_db_object } from '@/core/core_datasources/utilities/core_ds_db_ops_utilities';
import { dehydrate_tree } from '@/db/hydrate';
import { appquery } from '@/lang/appquery';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_list, list_element_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import type { APIEventObject } from '@/lang/workflow/WorkflowObject';
import { get_api_event } from '@/lang/workflow/workflow_items';
import { or_throw } from '@/lib';
import { ExpectedError } from '@/u/shared/errors';
import { is_record, own } from '@/u/shared/k_object';
import { make_run, within } from './app.ts';
import type { Answer, Asked, Called, Host } from './host.ts';

/** Of a request whose parts its workflow knows by an example. */
const WHOLE_REQUEST = '_wf_request_data';

/** The backend workflow of that name, if its author lets others than the app call it so. */
export function called_workflow(name: string, method: string): Called | null {
  const event = appquery.get_public_setting('exposes_wf_api') ? get_api_event(name) : null;
  const says = (property: string) => event?.get_static_property(property);
  const is_exposed = event?.type() === 'APIEvent' && event.is_exposed() === true;
  if (!is_exposed || says('workflow_disabled') || says('trigger_option') !== method) return null;
  return {
    event_id: event.id() as string,
    is_open: says('auth_unecessary') === true,
    may_stay_undone: says('return_200_if_not_run') === true,
  };
}

/** What the request gives the workflow, in its plain form. */
export function given_to(event_id: string, asked: Asked, host: Host): Record<string, unknown> {
  // It begins what stands for a value of the app. Whoever is outside has none, and could make one up.
  if (JSON.stringify(asked).includes(HYDRATE_STRING)) {
    throw new ExpectedError('The request names values of the app');
  }
  return within(make_run(host, 'UTC', {}, true), () => {
    const event = or_throw().app().event(event_id) as APIEventObject;
    const { query, headers, body } = asked;
    const with_headers = event.get_static_property('include_headers') === true;
    const given = event
      .get_custom_parameters()
      .map(({ param_id = '', ktype_id = '', optional, in_url }) => {
        if (param_id === WHOLE_REQUEST) {
          return [param_id, detected(with_headers ? { headers, body } : body, ktype_id)];
        }
        const value = own(in_url ? query : is_record(body) ? body : {}, param_id) ?? null;
        if (value === null && !optional) throw new ExpectedError(`${param_id} is missing`);
        return [param_id, value === null ? null : typed(value, ktype_id, param_id)];
      });
    return dehydrate_tree(Object.fromEntries(given));
  });
}

function detected(value: AuthorValue, ktype_id: string): AuthorValue {
  const of_items = is_list(ktype_id);
  const type = of_items ? list_element_type(ktype_id) : ktype_id;
  const { plugin } = ktypes.get(type);
  const extract = (item: AuthorValue) => plugin.extract?.(item) ?? item;
  const data = of_items ? [value].flat().map(extract) : extract(value);
  return convert_api_call_to_db_object(data, { ktype_id: type, is_list: of_items });
}

/** Things are named by their ids. Another type's thing is none. A single value is a list of one. */
function typed(value: AuthorValue, ktype_id: string, param_id: string): AuthorValue {
  const type = ktypes.get(ktype_id);
  if (is_list(ktype_id)) {
    const items = [value].flat();
    for (const item of items) typed(item, list_element_type(ktype_id), param_id);
    return type.JS_to_kestro(items);
  }
  const is_written_out = ktype_id === 'text' && typeof value !== 'object';
  const made = type.JS_to_kestro(is_written_out ? String(value) : value);
  const is_other = type.custom_type() && made?._type() !== ktype_id;
  if (made == null || is_other)
    throw new ExpectedError(`${param_id} has to be a ${type.display()}`);
  return made;
}

/** Of the values that the step was given. */
export function answer_of(properties: AuthorValue): Answer {
  const { return_plain_text, custom_content_type, text, custom_text } = properties;
  if (custom_content_type) return { content_type: custom_content_type, body: custom_text ?? '' };
  if (return_plain_text) return { content_type: 'text/plain', body: text ?? '' };
  const entries: AuthorValue[] = Object.values(properties.parameters_actions ?? {});
  const body = entries.flatMap((entry) => (entry?.key ? [[entry.key, told(entry.value)]] : []));
  return { body: Object.fromEntries(body) };
}

/** Things are told by their ids. */
function told(value: AuthorValue): unknown {
  if (typeof value?.all === 'function') return value.all().map(told);
  if (typeof value?._id === 'function') return value._id();
  return value ?? null;
}
