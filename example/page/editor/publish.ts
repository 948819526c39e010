import is_equal from 'fast-deep-equal';
import type { AuthorValue } from '@/lang/contracts/values';
import { EditorJSON, unsaved_writes } from '@/lang/editor_json';
import { load_data_from_server } from '@/lang/editor_json_load';
import { transaction_list, write } from '@/lang/editor_json_write';
import { shrink } from '@/lang/json/shrinks';
import { or_throw } from '@/lib';
import { run_once } from '@/u/shared/async/autorun';
import { MakeKey, WaitFor } from '@/u/shared/async/k_async';
import { TIMEOUT } from './add.ts';
import { VERSION } from './host.ts';

/** Those that authors have installed. With them the server publishes those of a changed file, so they always go. */
const PLUGINS = shrink('plugins');
const PARTS = [
  ...['pages', 'mobile_views', 'element_definitions', 'global_elements', 'styles', 'api'],
  ...['user_types', 'option_sets', 'settings', PLUGINS],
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
export async function load_all(version: string) {
  const newest = () => load(version, 'last_change');
  for (let tries = 1; ; tries++) {
    const [last_change, ...parts] = await Promise.all([
      newest(),
      ...PARTS.map((part) => load(version, part)),
    ]);
    if (last_change === (await newest()) || tries === MOST_TRIES) return { last_change, parts };
  }
}

/** Refused when somebody else has published since `last_known`. */
const save = (part: string, data: AuthorValue, last_known: number) =>
  new Promise<void>((resolve, reject) => {
    const place = { appname: or_throw().appname(), app_version: 'live', path: [part] };
    write({ ...place, data, metadata: { last_known } }, (error) =>
      error ? reject(error) : resolve(),
    );
  });

const all_is_saved = () => new Promise<void>((resolve) => WaitFor(unsaved_writes, resolve));

/** The parts of a version that are others in the second one, and one that always goes. */
async function changed_in(version: string, other: string, always?: string) {
  await all_is_saved();
  // In this order: what a colleague publishes meanwhile is in ours, too, or is newer than `last_known`.
  const theirs = await load_all(other);
  const ours = await load_all(version);
  const changed = PARTS.flatMap((part, at): [part: string, data: AuthorValue][] => {
    const data = ours.parts[at];
    return part !== always && is_equal(data, theirs.parts[at]) ? [] : [[part, data]];
  });
  return { changed, last_known: theirs.last_change };
}

/** Gives phones and pages the app as it is edited: all of it at once, so that none gets a half. */
export async function publish(): Promise<void> {
  const { changed, last_known } = await changed_in(VERSION, 'live', PLUGINS);
  const together = MakeKey(null, 'publishing');
  transaction_list.add_key(together);
  const saves = changed.map(([part, data]) => save(part, data, last_known));
  together.turn();
  await Promise.all(saves);
}

/** Has the app edited as phones and pages have it. For its author that is one step, which he can take back. */
export async function go_back(): Promise<void> {
  const { changed } = await changed_in('live', VERSION);
  const app = EditorJSON(or_throw().appname(), VERSION);
  const places = changed.map(([part, data]) => [app._child(part), data] as const);
  await run_once(TIMEOUT, () => places.map(([place]) => place._raw()));
  for (const [place, data] of places) place._set(data);
}
