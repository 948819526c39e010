import { gunzipSync, gzipSync } from 'node:zlib';
import type { Definition } from '../../app/ship.ts';
import { records_in } from '../../app/stored_forms.ts';
import { A_MONTH, type Store } from '../data/store.ts';
import { page_names } from '../pages/page_names.ts';
import { Refusal } from '../refusal.ts';

interface Version {
  definition: Definition;
  /** Milliseconds since the epoch; 0 for what ships with the app. */
  published: number;
  /** Phones run it. */
  is_fetched?: boolean;
  /** When a newer one took its place. */
  replaced?: number;
}

export type Versions = ReturnType<typeof app_versions>;

const KEPT = 10;
const A_WEEK = 7 * 24 * 60 * 60_000;
/** So long a phone stays signed in. */
const A_YEAR = 365 * 24 * 60 * 60_000;

/**
 * The app as its author has left it, and how it was before. A phone goes on with the definition that
 * it has until it restarts, and the server's share of its workflows has to be of the same one. So
 * the last that phones have fetched are at hand for a while, and for good the one that ships with the
 * app; the others are put by. Who sees what is always for the newest to say.
 */
export function app_versions(store: Store, shipped: Definition) {
  const kept = store.kept<Version>('version');
  /** The newest is the last one. */
  let versions: Version[] = [
    { definition: shipped, published: 0 },
    ...kept.under('').map(([, version]) => version),
  ];
  const put_by = old_versions(store);
  const former = former_apps(store, shipped, put_by);
  const names = page_names(store);
  if (former[0]) names.follow(former[0], shipped);
  const listeners: Array<(newest: Version) => void> = [];
  const newest = () => versions.at(-1) as Version;
  const save = (version: Version) => kept.put(String(version.published), version);

  function keep(chosen: Version[]): void {
    for (const version of versions) {
      if (chosen.includes(version)) continue;
      if (version.is_fetched) put_by.add(version.definition);
      kept.drop(String(version.published));
    }
    versions = chosen;
  }

  function forget_old(): void {
    const since = Date.now() - A_WEEK;
    const used = versions.filter(({ is_fetched, replaced = 0 }) => is_fetched && replaced > since);
    const last = new Set([...used.slice(-KEPT), newest()]);
    const is_first = ({ definition: { _id } }: Version, at: number) =>
      versions.findIndex(({ definition }) => definition._id === _id) === at;
    keep(versions.filter((version, at) => last.has(version) || is_first(version, at)));
  }

  return {
    newest,
    /** For those who only want to know how the app is now. */
    get definition(): Definition {
      return newest().definition;
    },

    /** The newest, and all others by which phones may still run. */
    all: (): Definition[] => [...former, ...versions.map(({ definition }) => definition)],

    publish(definition: Definition): void {
      const last = newest();
      const published = Math.max(Date.now(), last.published + 1);
      store.together(() => {
        if (last.published) save(Object.assign(last, { replaced: published }));
        names.follow(last.definition, definition);
        const is_same = (other: Definition) =>
          other._id === definition._id && change_of(other) === change_of(definition);
        keep(versions.filter((version) => !is_same(version.definition)));
        versions.push({ definition, published });
        save(newest());
        forget_old();
      });
      for (const tell of listeners) tell(newest());
    },
    on_publish: (listener: (newest: Version) => void) => void listeners.push(listener),

    /** A phone takes the newest. */
    fetched(): void {
      const version = newest();
      if (!version.is_fetched) save(Object.assign(version, { is_fetched: true }));
    },

    /** What a web page is called now that had the name before. */
    page_name_now: names.now,
    /** The newest that has this web page. */
    with_page: (id: string): Definition | undefined =>
      with_page(id, ...versions.map(({ definition }) => definition)),

    /** By which a phone runs that names its last change; `others` are served beside the app. */
    running(
      last_change: string | undefined,
      view_id?: string,
      ...others: Definition[]
    ): Definition {
      forget_old();
      const all = [...versions.map(({ definition }) => definition).reverse(), ...former, ...others];
      const same = all.filter((one) => !last_change || change_of(one) === last_change);
      if (last_change && !same.length) same.push(...put_by.find(last_change));
      const found = same.find((one) => has_view(one, view_id)) ?? same[0];
      if (!found) throw new Refusal(409, 'UserError', 'BAD_REVISION');
      return found;
    },
  };
}

/**
 * A phone may come back after months, with changes that were made without a connection: they are lost if
 * nobody knows any more what its workflows do.
 */
function old_versions(store: Store) {
  const packed = store.kept<string>('old version');
  /** Each request finds the same ones: they are costly to run for the first time. */
  const unpacked = new Map<string, Definition>();
  packed.drop_before(Date.now() - A_YEAR);
  return {
    add(definition: Definition): void {
      const key = `${change_of(definition)} ${definition._id}`;
      unpacked.delete(key);
      packed.put(key, gzipSync(JSON.stringify(definition)).toString('base64'));
      packed.drop_before(Date.now() - A_YEAR);
    },
    find: (last_change: string): Definition[] =>
      packed.under(`${last_change} `).map(([key, text]) => {
        const known = unpacked.get(key);
        const found = known ?? JSON.parse(String(gunzipSync(Buffer.from(text, 'base64'))));
        unpacked.delete(key);
        unpacked.set(key, found);
        for (const oldest of unpacked.keys()) if (unpacked.size > KEPT) unpacked.delete(oldest);
        return found;
      }),
  };
}

/**
 * What the server was started with before, the last first: an author may publish by starting it with
 * another app. Phones still run the former one, and may have changes that were made without a connection.
 */
function former_apps(
  store: Store,
  shipped: Definition,
  put_by: ReturnType<typeof old_versions>,
): Definition[] {
  const last = store.kept<Definition>('shipped');
  const replaced = store.kept<Definition>('former');
  const before = last.get('app');
  if (before && change_of(before) !== change_of(shipped)) {
    replaced.put(String(Date.now()), before);
    put_by.add(before);
  }
  if (JSON.stringify(before) !== JSON.stringify(shipped)) last.put('app', shipped);
  replaced.drop_before(Date.now() - A_MONTH);
  return replaced
    .under('')
    .map(([, definition]) => definition)
    .reverse();
}

/** The last of the apps that has the web page. */
export const with_page = (id: string, ...apps: Definition[]): Definition | undefined =>
  apps.findLast(({ pages }) => records_in(pages).some(([, page]) => page.id === id));

/** As phones name it. */
export const change_of = ({ last_change = 'no_last_change' }: Definition): string =>
  String(last_change);

const has_view = ({ mobile_views, pages }: Definition, id?: string) =>
  [mobile_views, pages].some((views) => records_in(views).some(([, view]) => view.id === id));
