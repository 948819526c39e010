import { isDeepStrictEqual } from 'node:util';
import { gunzipSync, gzipSync } from 'node:zlib';
import { WEEK_MS, YEAR_MS } from '../../../src/constants/time.ts';
import type { Definition } from '../../app/ship.ts';
import { records_in } from '../../app/stored_forms.ts';
import { numbered, unnumbered } from '../../app/version_number.ts';
import type { Store } from '../data/store.ts';
import { page_names } from '../pages/page_names.ts';
import { Refusal } from '../refusal.ts';

interface Version {
  definition: Definition;
  /** Milliseconds since the epoch. */
  published: number;
  /** Phones run it. */
  is_fetched?: boolean;
  /** When a newer one took its place. */
  replaced?: number;
}

export type Versions = ReturnType<typeof app_versions>;

const KEPT = 10;
/** So long a phone stays signed in. */
const LONGEST_LOGIN = YEAR_MS;

/** Told to whoever runs a version that nobody has published here. His phone keeps what he has done. */
const UNKNOWN_VERSION =
  'The server does not know this version of the app. Please close the app, and open it again later.';

/**
 * The app as somebody has published it, and how it was before. Whoever starts the server with a changed file publishes
 * that, unless authors have published what the last one didn't have: then it waits in the editor, with their edits.
 *
 * A phone goes on with the version that it has until it restarts, and the server's share of its workflows has
 * to be of the same one. So the last that phones have are at hand for a while, and the others are put by. Who
 * sees what is always for the newest to say.
 */
export function app_versions(store: Store, given: Definition) {
  // As it comes out of the store again.
  const shipped = numbered(JSON.parse(JSON.stringify(given)));
  let file = shipped;
  const last_file = store.kept<Definition>('shipped');
  const kept = store.kept<Version>('version');
  /** The newest is the last one. */
  let versions = kept.under('').map(([, version]) => version);
  const put_by = old_versions(store);
  const names = page_names(store);
  const listeners: Array<(newest: Version) => void> = [];
  const newest = () => versions.at(-1) as Version;
  const save = (version: Version) => kept.put(String(version.published), version);

  function forget_old(): void {
    const since = Date.now() - WEEK_MS;
    const used = versions.filter(({ is_fetched, replaced = 0 }) => is_fetched && replaced > since);
    const chosen = [...used.slice(-KEPT), newest()];
    for (const version of versions) {
      if (chosen.includes(version)) continue;
      if (version.is_fetched) put_by.add(version.definition);
      kept.drop(String(version.published));
    }
    versions = chosen;
  }

  function find(change: string): Definition | undefined {
    const all = [shipped, ...versions.map(({ definition }) => definition)];
    return all.findLast((one) => change_of(one) === change) ?? put_by.find(change);
  }

  function publish(changed: Definition): void {
    const definition = numbered(changed);
    const last = versions.at(-1);
    const published = Math.max(Date.now(), (last?.published ?? 0) + 1);
    // Its author may have gone back to what phones know.
    const version = { definition, published, is_fetched: !!find(change_of(definition)) };
    store.together(() => {
      if (last) {
        save(Object.assign(last, { replaced: published }));
        names.follow(last.definition, definition);
      }
      versions.push(version);
      save(version);
      forget_old();
    });
    for (const tell of listeners) tell(version);
  }

  /** Tells what becomes of the file, if it is another than at the last start. */
  function start(): 'published' | 'waiting' | undefined {
    const before = last_file.get('app');
    if (before) {
      // Phones that were built with it may name it at any time, and links its pages.
      if (!find(change_of(before))) put_by.add(before);
      names.follow(before, file);
    }
    last_file.put('app', file);
    const last = versions.at(-1)?.definition;
    const is_changed = !before || !is_same(before, file);
    const waits = last && before && last._id === file._id && !is_same(last, before);
    if (!last || (is_changed && !waits)) publish(file);
    // New texts and fonts reach phones with a new version alone.
    else if (change_of(numbered(last)) !== change_of(last)) publish(last);
    else forget_old();
    if (!before || !is_changed) return undefined;
    return is_same(newest().definition, file) ? 'published' : 'waiting';
  }
  const changed_file = store.together(start);

  return {
    newest,
    /** For those who only want to know how the app is now. */
    get definition(): Definition {
      return newest().definition;
    },

    /** The last versions by which phones may still run, and the newest behind them. */
    all: (): Definition[] => versions.map(({ definition }) => definition),

    /** With which the server was started, or which it got since. What authors edit is on top of it. */
    get file(): Definition {
      return file;
    },
    changed_file,
    /** Goes on with another file, until the next start. */
    take_file(changed: Definition): void {
      file = changed;
      publish(changed);
    },
    publish,
    on_publish: (listener: (newest: Version) => void) => void listeners.push(listener),

    /** Phones have the newest. */
    fetched(): void {
      const version = newest();
      if (!version.is_fetched) save(Object.assign(version, { is_fetched: true }));
    },

    /** What a web page is called now that had the name before. */
    page_name_now: names.now,
    /** The newest that has this web page. */
    with_page: (id: string): Definition | undefined =>
      with_page(id, ...versions.map(({ definition }) => definition)),

    /** By which a phone runs that names its number; `other` is served beside the app. */
    running(change?: string, other?: Definition): Definition {
      forget_old();
      if (!change) return newest().definition;
      const found = other && change_of(other) === change ? other : find(change);
      if (found) return found;
      throw new Refusal(409, 'UserError', 'BAD_REVISION', UNKNOWN_VERSION);
    },
    /** The newest, unless only the version has the backend workflow by which it was planned. */
    with_workflow({ event_id, version }: { event_id: string; version?: string }): Definition {
      const { definition } = newest();
      const is_there = records_in(definition.api).some(([, { id }]) => id === event_id);
      return (!is_there && version && find(version)) || definition;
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
  packed.drop_before(Date.now() - LONGEST_LOGIN);
  return {
    add(definition: Definition): void {
      const key = `${change_of(definition)} ${definition._id}`;
      unpacked.delete(key);
      packed.put(key, gzipSync(JSON.stringify(definition)).toString('base64'));
      packed.drop_before(Date.now() - LONGEST_LOGIN);
    },
    find(change: string): Definition | undefined {
      const [key, text] = packed.under(`${change} `)[0] ?? [];
      if (!key || !text) return undefined;
      const known = unpacked.get(key);
      const found = known ?? JSON.parse(String(gunzipSync(Buffer.from(text, 'base64'))));
      unpacked.delete(key);
      unpacked.set(key, found);
      for (const oldest of unpacked.keys()) if (unpacked.size > KEPT) unpacked.delete(oldest);
      return found;
    },
  };
}

/** The last of the apps that has the web page. */
export const with_page = (id: string, ...apps: Definition[]): Definition | undefined =>
  apps.findLast(({ pages }) => records_in(pages).some(([, page]) => page.id === id));

/** What editors leave of a definition: no index, and no empty table of plugins. */
const made_by_hand = ({ _index: _, plugins = {}, ...rest }: Definition): Definition => ({
  ...unnumbered(rest),
  plugins,
});

/** Whatever number and index each has. */
export const is_same = (one: Definition, other: Definition): boolean =>
  isDeepStrictEqual(made_by_hand(one), made_by_hand(other));

/** As phones name it. */
export const change_of = ({ last_change = 'no_last_change' }: Definition): string =>
  String(last_change);
