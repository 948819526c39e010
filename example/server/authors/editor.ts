/*
 * Answers what the app's editor asks over HTTP: it loads pieces of a definition, lists the changes
 * after a number, takes writes and hands out counts for new ids. Each handler runs inside
 * by_author, so the author is checked and the versions are ready before it starts. Addresses and
 * bodies are checked next, and then the work goes to versions and ids, which hold the state. Loads
 * tell last_change beside the data, so an editor can later ask for the changes after it; writes
 * answer with the newest number and the count of ids.
 */
import type { Handler, Routes } from '../answer.ts';
import {
  anything,
  body_of,
  list,
  number,
  optional,
  record,
  type Shape,
  text,
  whole,
} from '../body.ts';
import type { Store } from '../data/store.ts';
import { name_of_request, once } from '../once.ts';
import { bad_request, Refusal } from '../refusal.ts';
import type { Authors } from './authors.ts';
import type { EditorIds } from './editor_ids.ts';
import { hash_of, type Path, piece_at, value_at } from './editor_places.ts';
import { type Edit, type EditorVersions, is_version, type VersionName } from './editor_versions.ts';
import type { Versions } from './versions.ts';

interface World {
  store: Store;
  served: Versions;
  versions: EditorVersions;
  ids: EditorIds;
  authors: Authors;
}

const count = whole();
/**
 * With no keys, with_value would put the data in place of the whole definition, so an empty path
 * is refused before any edit is made.
 */
const path: Shape<Path> = (value, place) => {
  const keys = list(text)(value, place);
  if (keys.length) return keys;
  throw bad_request(`${place} names the whole app, which can't be written`);
};

const app = record({ appname: text });
const editor = record({ appname: text, browser_id: text });
const new_count = record({ appname: text, count });
const asked_paths = record({ path_arrays: list(list(text)) });
/**
 * Two kinds of change share this shape. One of type id_counter carries its number in value and
 * needs no path, so write checks path_array itself, for the other kind alone.
 */
const change = record({
  type: optional(text),
  value: anything,
  path_array: anything,
  body: anything,
  steps_before: anything,
  last_known: optional(count),
});
const writes = record({ v: number, appname: text, app_version: text, changes: list(change) });
const edit = record({ path_array: path, body: anything });
const local_changes = record({ appname: text, changes: list(edit), id_counter: count });

/** Five bits to a character of the address, the last one filled up. */
const ALPHABET = '0123456789abcdefghjkmnpqrtuvwxyz';

/**
 * Turns "c4" into "a": c is 12 and 4 is 4, so the bits are 01100 00100. The first eight, 01100001,
 * are 97, the code of "a".
 */
function decode_key(encoded: string): string {
  const bits = Array.from(encoded, (character) => {
    const value = ALPHABET.indexOf(character);
    if (value < 0) throw bad_request(`"${encoded}" stands for no key`);
    return value.toString(2).padStart(5, '0');
  }).join('');
  // Bits that fill no whole byte at the end are padding, and the pattern drops them.
  const bytes = bits.match(/.{8}/g) ?? [];
  return String.fromCharCode(...bytes.map((byte) => Number.parseInt(byte, 2)));
}

/** What the app's editor asks: it reads the definition piece by piece, and writes change by change. */
export function editor_routes({ store, served, versions, ids, authors }: World): Routes {
  const change_once = once(store);

  /** Addresses come in lower case. */
  function check_app(name = ''): string {
    // Read anew at each call, as publishing replaces the definition. The answer is the name as the
    // definition spells it, so counts of ids stay under one key however the address is written.
    const { _id } = served.definition;
    if (name.toLowerCase() === _id.toLowerCase()) return _id;
    throw new Refusal(401, 'Unauthorized', `There is no app "${name}" to edit here`);
  }
  function check_version(name = ''): VersionName {
    if (is_version(name)) return name;
    throw new Refusal(404, 'ClientError', `The app has no version "${name}"`);
  }
  const place_of = (address: string) => {
    const [appname, version, ...rest] = address.split('/');
    check_app(appname);
    return { version: versions.version(check_version(version)), rest };
  };

  const by_author =
    (answer: (request: Request, path: string) => unknown): Handler =>
    async (request, path) => {
      // The result is not used: only by throwing can the check keep a request from its handler.
      authors.check(request);
      await versions.ready();
      const reply = await answer(request, path);
      return reply instanceof Response ? reply : Response.json(reply);
    };

  const reply_to_write = (name: VersionName, appname: string) => ({
    ...versions.newest(name),
    id_counter: ids.count(appname),
  });

  function write({ appname, app_version, changes }: ReturnType<typeof writes>) {
    const app_id = check_app(appname);
    const name = check_version(app_version);
    const edits: Edit[] = [];
    const { last_change = 0 } = versions.newest(name) ?? {};
    for (const [at, one] of changes.entries()) {
      const { type, value, path_array, body, steps_before, last_known = last_change } = one;
      const place = `changes[${at}]`;
      // With the newest change at 12, a last_known of 11 is refused. An author who sends none is
      // taken to know the newest.
      if (last_known < last_change) {
        throw new Refusal(409, 'ExpectedError', 'a colleague has published since');
      }
      if (type === 'id_counter') ids.raise(app_id, count(value, `${place}.value`));
      else {
        const edited = path(path_array, `${place}.path_array`);
        // A missing body becomes null, which removes the place. The steps go along so that an edit
        // within a workflow can be merged with what colleagues did to it.
        edits.push({ path: edited, data: body ?? null, steps_before });
      }
    }
    // One call for all edits, after the loop: a bad path or an old last_known in a later change
    // stops the write before any edit is applied.
    if (edits.length) versions.change(name, edits);
    return reply_to_write(name, app_id);
  }

  return {
    'POST /appeditor/load_multiple_paths/*': by_author(async (request, address) => {
      const { path_arrays } = await body_of(request, asked_paths);
      const { version } = place_of(address);
      // Number and data are taken together, with no await between them. Otherwise a change could
      // slip in, and the editor would miss it or get it twice.
      const { last_change, stored } = version;
      return { last_change, data: path_arrays.map((path) => piece_at(stored, path)) };
    }),
    'GET /appeditor/load_single_path/*': by_author((_, address) => {
      const { version, rest } = place_of(address);
      const [hash, ...keys] = rest;
      const { last_change, stored } = version;
      const path = keys.map(decode_key);
      if (hash === 'no_version_hash') return { ...piece_at(stored, path), last_change };
      const data = value_at(stored, path);
      // What was changed since the hash was told comes as it is now: the changes come after it.
      const is_same = hash_of(data) === hash;
      // The hash is part of the address, so a matching answer can be kept for a year. Newer data
      // under an old hash must not be kept, or that address would go on giving something its hash
      // does not stand for.
      const headers = {
        'cache-control': is_same ? 'private, max-age=31536000, immutable' : 'no-store',
      };
      return Response.json({ data, last_change }, { headers });
    }),
    'GET /appeditor/changes/*': by_author((_, address) => {
      const { version, rest } = place_of(address);
      // Without the check a garbled position would be NaN. No number is greater than that, so the
      // answer would be an empty list, as if nothing had changed.
      return version.since(count(Number(rest[0]), 'The position'));
    }),
    'POST /appeditor/write': by_author(async (request) => {
      const body = await body_of(request, writes);
      return change_once(name_of_request(request), body, () => write(body));
    }),
    /** Of an app whose definition is part of the platform: all edits at once. */
    'POST /appeditor/save_local': by_author(async (request) => {
      const body = await body_of(request, local_changes);
      return change_once(name_of_request(request), body, () => {
        const app_id = check_app(body.appname);
        ids.raise(app_id, body.id_counter);
        // These edits carry no steps_before, so they are applied at their paths as given, without
        // a merge of steps.
        const edits = body.changes.map(({ path_array, body: data }) => ({
          path: path_array,
          data: data ?? null,
        }));
        if (edits.length) versions.change('live', edits);
        return reply_to_write('live', app_id);
      });
    }),
    'POST /appeditor/check_count': by_author(async (request) => {
      const { appname, browser_id } = await body_of(request, editor);
      // Comes before ids.editor, so that a request for another app stores no number for its
      // browser.
      const id_counter = ids.count(check_app(appname));
      return { editor_id: ids.editor(browser_id), id_counter };
    }),
    'POST /appeditor/set_count': by_author(async (request) => {
      const body = await body_of(request, new_count);
      // Answers the count that holds, which may be higher than the one sent: 5 against a stored 9
      // gives 9.
      return { id_counter: ids.raise(check_app(body.appname), body.count) };
    }),
    'POST /appeditor/get_versions': by_author(async (request) => {
      const { appname } = await body_of(request, app);
      check_app(appname);
      return { test: { access_permitted: true }, live: { access_permitted: true } };
    }),
  };
}
