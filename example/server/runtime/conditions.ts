import type { StoredJSON } from '@/lang/contracts/values';
import { evaluate } from '@/lang/evaluation/expression_eval';
import { shrink_object } from '@/lang/json/shrinks';
import { log } from '@/logger';
import { ensure_kestro_error } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import type { Thing } from '../data/store.ts';
import { make_run, within } from './app.ts';
import type { Host } from './host.ts';
import { at_once } from './steps.ts';

/** By their text. A search asks for each of its things. */
const known = new Map<string, StoredJSON>();

/** Whether a privacy role is the user's, for the thing. One that can't be evaluated is nobody's. */
export function holds(condition: string, { id, type, data, version }: Thing, host: Host): boolean {
  const run = make_run(host, 'UTC');
  const { db } = run;
  return within(run, () => {
    try {
      // The thing may be told as it was before a change.
      db._set_data(id, data, type, version);
      const datasources = {
        injected_value: () => db.get(id),
        injected_value_ktype: () => type,
        current_user: () => db.get(host.user_id() ?? 'no_user'),
      };
      const stored = get_or_make(known, condition, () => shrink_object(JSON.parse(condition)));
      return !!at_once(() => evaluate(stored, { datasources })[0]);
    } catch (thrown) {
      log(ensure_kestro_error(thrown).extend({ condition }));
      return false;
    }
  });
}
