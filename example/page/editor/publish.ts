import type { AuthorValue } from '@/lang/contracts/values';
import { unsaved_writes } from '@/lang/editor_json';
import { load_data_from_server } from '@/lang/editor_json_load';
import { transaction_list, write } from '@/lang/editor_json_write';
import { shrink } from '@/lang/json/shrinks';
import { or_throw } from '@/lib';
import { MakeKey, WaitFor } from '@/u/shared/async/k_async';
import { VERSION } from './host.ts';

const PARTS = [
  ...['pages', 'mobile_views', 'element_definitions', 'global_elements', 'styles', 'api'],
  ...['user_types', 'option_sets', 'settings'],
].map((part): string => shrink(part));

const load = (version: string, part: string) =>
  new Promise<AuthorValue>((resolve, reject) => {
    load_data_from_server(or_throw().appname(), version, [part], (error, loaded) =>
      loaded ? resolve(loaded.data) : reject(error),
    );
  });

/** Somebody may edit without a pause. */
const MOST_TRIES = 20;

/** All of a version as it was at one moment: who publishes it while others edit must not get a half of what they do. */
export async function load_all(version: string): Promise<AuthorValue[]> {
  const newest = () => load(version, 'last_change');
  for (let tries = 1; ; tries++) {
    const [before, ...parts] = await Promise.all([
      newest(),
      ...PARTS.map((part) => load(version, part)),
    ]);
    if (before === (await newest()) || tries === MOST_TRIES) return parts;
  }
}

const save = (part: string, data: AuthorValue) =>
  new Promise<void>((resolve, reject) => {
    const change = { appname: or_throw().appname(), app_version: 'live', path: [part], data };
    write(change, (error) => (error ? reject(error) : resolve()));
  });

const all_is_saved = () => new Promise<void>((resolve) => WaitFor(unsaved_writes, resolve));

/** Gives phones and pages the app as it is edited: all of it at once, so that none gets a half. */
export async function publish(): Promise<void> {
  await all_is_saved();
  const [edited, live] = await Promise.all([VERSION, 'live'].map(load_all));
  const changed = PARTS.flatMap((part, at) => {
    const [now, before] = [edited?.[at], live?.[at]];
    return JSON.stringify(now) === JSON.stringify(before) ? [] : [[part, now] as const];
  });
  const together = MakeKey(null, 'publishing');
  transaction_list.add_key(together);
  const saves = changed.map(([part, data]) => save(part, data));
  together.turn();
  await Promise.all(saves);
}
