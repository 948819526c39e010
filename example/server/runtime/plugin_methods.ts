import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { clean_args } from '@/logger';
import { extract_code } from '@/plugins/code';
import { meta_mapping } from '@/plugins/plugin_api_versions';
import { get_action_properties_with_custom_keys, get_public_value } from '@/plugins/public_values';
import { get_plugin } from '@/services/shared/plugin_getter';
import { ExpectedError } from '@/u/shared/errors';
import { hide_keys } from './make_call.ts';
import type { ServerMethods } from './methods.ts';
import { run_in_worker } from './plugin_worker.ts';

export const plugin_methods: ServerMethods = {
  /** Runs the code that stands in the server's own copy of the app: a phone names the step alone. */
  custom_plugin_code({ action, properties, host, work_outside, meanwhile }) {
    const { A } = action;
    const plugin = get_plugin(A.service ?? null);
    const { fields } = A._plugin_action_raw;
    const { vars = '', code } = extract_code(A.code ?? '', `${plugin.name}/${action.type()}`);
    const { fix_server_dates, old_server_list } = plugin.pv;
    const version = meta_mapping[plugin.get_plugin_api_version()] ?? Number.POSITIVE_INFINITY;
    const job = {
      name: `the plugin ${plugin.human} / action ${action.display()}`,
      vars,
      code,
      fix_server_dates,
      old_server_list,
      properties: get_action_properties_with_custom_keys(action, properties, fields),
      keys: plugin.get_keys_for_context(),
      gives_promises: version >= (meta_mapping['4_alpha'] as number),
    };
    // The code may tell of them when it fails.
    hide_keys(plugin);
    const log = (text: string) =>
      host.log('info', `${action.display()} writes`, clean_args({ args: { text } }));
    const result = work_outside(() => run_in_worker(job, { context, read: meanwhile, log }));
    return action.return_ktype().JS_to_kestro(result);
  },
};

/** What the code may ask for beside its properties. It reads what the user sees who runs the workflow. */
const context = {
  currentUser: () => get_public_value(or_throw().current_user(), 'user'),
  getThingById: thing_of_id,
  getThingsById: (ids: AuthorValue[]) => ids.map((id) => thing_of_id(id)),
  /** The content travels as Base64, both ways. */
  request({ url, method, headers, qs, body }: AuthorValue) {
    const content = body === undefined ? undefined : Buffer.from(body, 'base64');
    return or_throw()
      .http_request({ url, method, headers, qs, body: content, encoding: null })
      .then((reply: AuthorValue) => {
        if (!reply.statusCode) throw new ExpectedError(reply.body);
        return { ...reply, body: Buffer.from(reply.body).toString('base64') };
      });
  },
};

function thing_of_id(id: AuthorValue): AuthorValue {
  const thing = or_throw().db_instance().get(String(id));
  return thing.exists() ? get_public_value(thing, thing._type()) : null;
}
