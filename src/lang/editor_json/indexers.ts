import type { StoredJSON } from '@/lang/contracts/values';
import { log } from '@/logger';
import { BoxClass, run_once, Watcher } from '@/u/shared/async/autorun';
import { run_outside } from '@/u/shared/async/reactive_state';
import { id_safe } from '@/u/shared/k_string';
import { appquery } from '../appquery';
import { S } from '../json/shrinks';
import type { EditorNode } from './node';
import { open_modifications_key, wait_for_stable } from './stable';
import { firebase_compare } from './values';

/*
 * An indexer works out one entry of the definition's index from what stands at a place. As long as it
 * runs, the entry follows the definition.
 */

/** Gives the entry's keys and its value, or nothing while the place has no entry. */
export type Indexer = (node: EditorNode) => [keys: string[], value: StoredJSON] | null | undefined;

type Result = [keys: string[] | null, value: StoredJSON] | typeof NOT_RUNNING;

const NOT_RUNNING = 'not_running';
const RUNS_FOR = 1000;
/** Seconds. */
const READ_LIMIT = 60;

/** In these the indexers run only for a while after an edit: there are too many places. */
const LARGE = [S.pages, S.element_definitions, 'mobile_views', 'api'].map((name) => `${name}.`);

const registered = new Set<string>();
/** By the app and the keys of an entry: which registration has written it last. */
const owners = new Map<string, string>();
const boxes = new WeakMap<EditorNode, BoxClass<boolean>>();

/** Holds true while the indexers of the node, and of all that shares its box, may run. */
export function get_indexer_box(node: EditorNode): BoxClass<boolean> {
  const path = node._path();
  if (node._parent && path.split('.').length > 2) return get_indexer_box(node._parent);
  let box = boxes.get(node);
  if (!box) {
    box = new BoxClass(!LARGE.some((start) => path.startsWith(start)));
    boxes.set(node, box);
  }
  return box;
}

export function run_indexers(node: EditorNode, delay = RUNS_FOR): void {
  const box = get_indexer_box(node);
  if (box.dangerously_peek()) return;
  run_outside(() => box.set(true));
  setTimeout(() => wait_for_stable(() => box.set(false)), delay);
}

/** Each name counts once at each place. */
export function register_indexer(node: EditorNode, name: string, indexer: Indexer): void {
  const registration = `${node.toUniqueString()}:${name}`;
  if (registered.has(registration)) return;
  registered.add(registration);
  run_outside(() => follow(node, registration, indexer));
}

function follow(node: EditorNode, registration: string, indexer: Indexer): void {
  const box = get_indexer_box(node);
  const watcher = Watcher<Result>(() => {
    if (appquery.app_version() !== node.app_version()) return NOT_RUNNING;
    if (box.dangerously_peek()) return indexer(node) ?? [null, null];
    box.get();
    return NOT_RUNNING;
  });
  open_modifications_key.add_key(watcher.get_ready_key());
  let written: [keys: string[], value: StoredJSON] | undefined;

  queueMicrotask(() =>
    watcher.on_value((result) => {
      if (result === NOT_RUNNING) return;
      const [keys, value] = result;
      const old = written;
      written = keys ? [keys, value] : undefined;
      if (old && name_of(old[0]) !== (keys && name_of(keys))) {
        if (owners.get(entry_of(node, old[0])) === registration) remove(node, ...old);
      }
      if (!keys) return;
      owners.set(entry_of(node, keys), registration);
      change(node, keys, 'adding value to index', (known) => {
        if (!is_same(known, node.safe_index_value(value))) node.set_index(...keys, value);
      });
    }),
  );
}

const name_of = (keys: readonly string[]) => keys.map(id_safe).join('.');

const entry_of = (node: EditorNode, keys: readonly string[]) =>
  `${node._root.toUniqueString()} ${name_of(keys)}`;

const is_same = (one: StoredJSON, other: StoredJSON) =>
  firebase_compare(one, other, { warn_only: true, base_path: '[indexer]' });

/** Somebody may have changed the entry since: then it is his. */
function remove(node: EditorNode, keys: string[], value: StoredJSON): void {
  change(node, keys, 'removing value from index', (known) => {
    if (is_same(known, node.safe_index_value(value))) node.set_index(...keys, null);
  });
}

function change(
  node: EditorNode,
  keys: string[],
  name: string,
  write: (known: StoredJSON) => void,
): void {
  const changing = open_modifications_key.make(null, name);
  run_once(
    READ_LIMIT,
    () => node.raw_index(...keys),
    (error, known) => {
      try {
        if (error) log(error);
        else write(known);
      } finally {
        changing.turn();
      }
    },
  );
}
