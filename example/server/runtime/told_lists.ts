import { HYDRATE_STRING } from '@/constants/hydration';
import type { AuthorValue } from '@/lang/contracts/values';
import { get_user_calls } from '@/services';
import { get_app_plugins } from '@/services/shared/plugin_getter';
import { on_plugin_registration } from '@/services/shared/plugin_registry';
import { ExpectedError } from '@/u/shared/errors';

const services = new Set<AuthorValue>();
on_plugin_registration((_, service) => services.add(service));

const PLAIN_FORM = new RegExp(`^${HYDRATE_STRING}<\\w+>(.*)$`, 's');

/**
 * A phone tells a list as the query that gives it, with the expressions that its items have to pass.
 * In these anybody could ask outside services whatever he likes, with the app's keys.
 */
export function refuse_calls_in_lists(told: unknown): void {
  let calls: Set<string> | undefined;
  const look = (value: AuthorValue, in_query: boolean): void => {
    if (typeof value === 'string') {
      const [, payload] = PLAIN_FORM.exec(value) ?? [];
      if (payload !== undefined) look(parsed(payload), true);
      else if (in_query) {
        calls ??= names_of_calls();
        if (calls.has(value)) throw new ExpectedError(`A list of the phone asks for ${value}`);
      }
    } else if (typeof value === 'object' && value) {
      for (const part of Object.values(value)) look(part, in_query || '_class' in value);
    }
  };
  look(told, false);
}

/** Some forms hold no JSON, such as an element's name. */
function parsed(payload: string): AuthorValue {
  try {
    return JSON.parse(payload);
  } catch {
    return null;
  }
}

/** By which expressions ask services. */
function names_of_calls(): Set<string> {
  const fields = [...services, ...get_app_plugins()]
    .flatMap((service) => Object.values<AuthorValue>(service?.get_ktypes?.() ?? {}))
    .flatMap((type) => Object.entries<AuthorValue>(type._fields?.() ?? {}));
  const asking = fields.filter(([, { call }]) => call).map(([name]) => name);
  return new Set(['GetDataFromAPI', ...get_user_calls().keys(), ...asking]);
}
