import { isDeepStrictEqual } from 'node:util';
import { is_record } from '../../../src/u/shared/k_object/kinds.ts';
import type { Definition } from '../../app/ship.ts';
import type { Store } from '../data/store.ts';
import { app_forms } from '../runtime.ts';
import { changed_places } from './changed_places.ts';
import { after, type Change, EditedVersion, type Numbered } from './edited_version.ts';
import { type Path, type Stored, value_at, with_value } from './editor_places.ts';
import { with_edits } from './merged_edits.ts';
import { is_same, type Versions } from './versions.ts';

/** "test" is where the authors work, "live" is what phones run. */
const NAMES = ['test', 'live'] as const;
export type VersionName = (typeof NAMES)[number];

export const is_version = (name: string): name is VersionName =>
  (NAMES as readonly string[]).includes(name);

const NAMES_OF_APP = ['_id', 'app_version'];
/** Each version has its own. */
const NUMBERS = ['last_change', 'last_change_date'];

const PLUGINS = 'plugins';
/** What editors have worked out about the app, as soon as somebody opens one. */
const INDEX = '_index';

/** Each is a text. One that can't be read is none: the app goes on without it. */
function installed_plugins(texts: Stored): NonNullable<Definition['plugins']> {
  const read = Object.entries(is_record(texts) ? texts : {}).flatMap(([id, text]) => {
    try {
      const plugin = JSON.parse(String(text));
      return is_record(plugin) ? [[id, plugin]] : [];
    } catch {
      return [];
    }
  });
  return Object.fromEntries(read);
}

/** One edit, before it has its number. */
export interface Edit {
  path: Path;
  data: Stored;
  /** Of an edit within a workflow: its steps as the author had them. */
  steps_before?: Stored;
}

/** Told where something has changed. */
type Listener = (name: VersionName, places: readonly Path[]) => void;

export type EditorVersions = ReturnType<typeof editor_versions>;

/**
 * What authors edit. Both versions begin when the first editor asks: "live" as what is served, "test" as the file. An
 * edit of "live" is published at once. A changed file takes the place of "test", with all edits on top.
 */
export function editor_versions(store: Store, served: Versions) {
  /** What they edit, as it was before their edits. */
  const sources = store.kept<Definition>('edited app');
  const changes = store.kept<Change>('app edit');
  /** They only rise: whoever has one knows which edits he has. Phones have numbers of another kind. */
  const numbers = store.kept<Numbered>('last app edit');
  /** By the app's id: what its authors and its file have both changed since somebody has published. */
  const disputes = store.kept<string[]>('changed by both');
  const open = new Map<VersionName, EditedVersion>();
  const listeners: Listener[] = [];
  let forms: Awaited<ReturnType<typeof app_forms>>;
  let live: Definition | undefined;

  const key_of = (name: VersionName, { last_change }: Numbered) =>
    `${name} ${String(last_change).padStart(16, '0')}`;

  function keep(name: VersionName, change: Change): void {
    changes.put(key_of(name, change), change);
    const { last_change, last_change_date } = change;
    numbers.put(name, { last_change, last_change_date });
  }

  /** All of them, or none. */
  function together(write: () => void): void {
    try {
      store.together(write);
    } catch (error) {
      open.clear();
      throw error;
    }
  }

  function know(definition: Definition): void {
    store.when_it_stays(() => {
      live = definition;
    });
  }

  function begin(name: VersionName, definition: Definition): EditedVersion {
    const last = numbers.get(name) ?? { last_change: 0, last_change_date: 0 };
    for (const [key] of changes.under(`${name} `)) changes.drop(key);
    sources.put(name, definition);
    keep(name, { path: [], data: null, ...after(last), action: 'overwrite' });
    open.delete(name);
    return version(name);
  }

  /** Its index tells where everything is: the file may have moved what authors have made. */
  const with_index = (stored: Stored): Stored =>
    with_value(stored, [INDEX], value_at(forms.stored(forms.readable(stored)), [INDEX]));

  /** There is another file, or something else is published than what was edited here. */
  function take(): void {
    const { file, definition } = served;
    const last_file = sources.get('test');
    const now = forms.stored(file);
    const before = last_file?._id === file._id ? forms.stored(last_file) : now;
    const edited = before === now ? now : version('test').stored;
    const made = with_index(with_edits(before, edited, now));
    const changed_in_file = new Set(changed_places(before, now));
    const by_both = changed_places(before, edited).filter((name) => changed_in_file.has(name));
    together(() => {
      begin('live', definition);
      const test = begin('test', file);
      for (const key of Object.keys({ ...(now as object), ...(made as object) })) {
        const [theirs, own] = [now, made].map((value) => value_at(value, [key]));
        if (!NUMBERS.includes(key) && !isDeepStrictEqual(theirs, own)) {
          keep('test', test.change([key], own));
        }
      }
      disputes.put(file._id, [...(disputes.get(file._id) ?? []), ...by_both]);
      know(definition);
    });
    for (const tell of listeners) tell('test', [[]]);
  }

  async function ready(): Promise<void> {
    forms = await app_forms();
    const { definition, file } = served;
    if (live === definition) return;
    const last_file = sources.get('test');
    const is_known = !!last_file && is_same(last_file, file);
    if (is_known && is_same(definition_of('live'), definition)) live = definition;
    else take();
  }
  /** Open editors hear of what was published elsewhere. Who edits next tries again what fails here. */
  const follow = () => void (numbers.get('live') && ready().catch(() => {}));
  served.on_publish(follow);
  follow();

  function open_version(name: VersionName): EditedVersion {
    const all = changes.under(`${name} `).map(([, change]) => change);
    const source = sources.get(name) as Definition;
    const first = all[0] ? { ...all[0], last_change: all[0].last_change - 1 } : numbers.get(name);
    return new EditedVersion(forms.stored(source), first as Numbered, all);
  }

  function version(name: VersionName): EditedVersion {
    const found = open.get(name) ?? open_version(name);
    open.set(name, found);
    return found;
  }

  /** By these the server, phones and editors find the app: they stay, whatever somebody has written there. */
  function keep_names(name: VersionName, edited: EditedVersion): void {
    const source = sources.get(name) as Definition;
    for (const key of NAMES_OF_APP) {
      const own = source[key] ?? null;
      if (value_at(edited.stored, [key]) !== own) keep(name, edited.change([key], own));
    }
  }

  /** Plugins stand beside the definition: those that the app came with, and those that authors have installed. */
  function definition_of(name: VersionName): Definition {
    const { stored } = version(name);
    const plugins = {
      ...(sources.get(name) as Definition).plugins,
      ...installed_plugins(value_at(stored, [PLUGINS])),
    };
    const rest = [INDEX, PLUGINS].reduce<Stored>((of, key) => with_value(of, [key], null), stored);
    const has_plugins = Object.keys(plugins).length > 0;
    return { ...forms.readable(rest), ...(has_plugins && { plugins }) };
  }

  /**
   * Somebody edits a data type that a colleague has just deleted. What that would leave of it has lost
   * its privacy roles, and the things would be open to all.
   */
  function is_rest(edited: EditedVersion, path: Path): boolean {
    const type = path.slice(0, 2);
    if (path[0] !== 'user_types' || path.length < 3 || value_at(edited.stored, type)) return false;
    return edited.since(0).some((change) => !change.data && isDeepStrictEqual(change.path, type));
  }

  /**
   * Two authors make a data type of the same name, and one of them hears of it too late: what the other has
   * given it stays. Without its privacy roles the things would be open to all.
   */
  function with_known_type(edited: EditedVersion, path: Path, data: Stored): Stored {
    const is_type = path.length === 2 && path[0] === 'user_types';
    const known = is_type && value_at(edited.stored, path);
    if (!is_record(known) || !is_record(data)) return data;
    const parts = Object.entries(data);
    const is_new = parts.every(([, part]) => !is_record(part) || !Object.keys(part).length);
    const words = parts.filter(([, part]) => !is_record(part));
    return is_new ? { ...known, ...Object.fromEntries(words) } : data;
  }

  return {
    /** Has to be done before a version is asked for. */
    ready,
    version,
    definition: definition_of,
    newest: (name: VersionName): Numbered | undefined => numbers.get(name),
    /** Whether "test" has what nobody has published, and what both have changed and it has as the authors do. */
    async unpublished(): Promise<{ any: boolean; disputed: string[] }> {
      const { file, definition } = served;
      // Until somebody edits the app there is but one.
      if (!numbers.get('test') && is_same(file, definition)) return { any: false, disputed: [] };
      await ready();
      const by_both = disputes.get(file._id) ?? [];
      const edited = changed_places(forms.stored(file), version('test').stored);
      const disputed = edited.filter((name) => by_both.includes(name)).map((name) => [name, name]);
      return {
        any: !is_same(definition_of('test'), definition),
        // The names of settings and data types may be short ones.
        disputed: Object.keys(forms.readable(Object.fromEntries(disputed))),
      };
    },
    on_change: (listener: Listener) => void listeners.push(listener),

    change(name: VersionName, edits: readonly Edit[]): void {
      const edited = version(name);
      together(() => {
        for (const { path, data, steps_before } of edits) {
          const has_to_go = is_rest(edited, path);
          keep(name, edited.change(path, with_known_type(edited, path, data), steps_before));
          if (has_to_go) keep(name, edited.change(path.slice(0, 2), null));
        }
        keep_names(name, edited);
        if (name !== 'live') return;
        // Those of a file that waits stand beside what editors publish.
        const { _id, plugins } = served.file;
        sources.put(name, { ...(sources.get(name) as Definition), plugins });
        const published = definition_of(name);
        if (!is_same(published, served.definition)) served.publish(published);
        disputes.drop(_id);
        know(served.definition);
      });
      const places = edits.map(({ path }) => path);
      for (const tell of listeners) tell(name, places);
    },
  };
}
