import type { AuthorValue } from '@/lang/contracts/values';
import { extract_code } from '@/plugins/code';
import { get_plugin } from '@/services/shared/plugin_getter';
import { OwnerError } from '@/u/shared/errors';
import { hide_keys } from './make_call.ts';
import type { ServerMethods } from './methods.ts';
import { run_in_worker } from './plugin_worker.ts';

/** Things and lists, as they travel to code that could ask for more of them: this server's can't. */
const is_unreadable = (value: AuthorValue): boolean => !!(value?.object || value?.list);

export const plugin_methods: ServerMethods = {
  /** Runs the code that stands in the server's own copy of the app: a phone names the step alone. */
  custom_plugin_code({ action, properties, work_outside }) {
    const { A } = action;
    const plugin = get_plugin(A.service ?? null);
    const given = A._transform_properties?.(properties, action) ?? {};
    const unreadable = Object.keys(given).filter((name) => is_unreadable(given[name]));
    if (unreadable.length) {
      throw new OwnerError('plugin code without data', {
        display: `${action.display()} is given things or lists, which this server has no code for: ${unreadable.join(', ')}`,
      });
    }
    const { vars = '', code } = extract_code(A.code ?? '', `${plugin.name}/${action.type()}`);
    const keys = plugin.get_keys_for_context();
    // The code may tell of them when it fails.
    hide_keys(plugin);
    const result = work_outside(() => run_in_worker({ vars, code, given, keys }));
    return action.return_ktype().JS_to_kestro(result);
  },
};
