import { createSignal } from 'solid-js';
import type { Edit } from '@/editor/host';
import type { StoredJSON } from '@/lang/contracts/values';
import type { EditorJSONBase } from '@/lang/editor_json/base';
import { by_id, STEPS } from '@/lang/editor_json/workflow_steps';
import { expand } from '@/lang/json/shrinks';
import { is_record, walk } from '@/u/shared/k_object';

/* Of two authors who write the same thing the last one wins, and the other one has to hear of it. */

/** The last that the author was told. */
export const [overwritten, tell] = createSignal('');

type Words = Map<string, StoredJSON>;

/** By their places in the value. Steps of workflows are known by their ids: their places change. */
function words_in(place: EditorJSONBase, value: StoredJSON): Words {
  const words: Words = new Map();
  const parts = place.__name === STEPS ? Object.fromEntries(by_id(value)) : value;
  walk(parts, (part, at) => {
    if (!is_record(part) && !at.endsWith('.id')) words.set(at, part);
  });
  return words;
}

interface Written {
  words: Words;
  /** The element, page or workflow that they are in. A colleague may cut it, and paste it without them. */
  holder: EditorJSONBase | undefined;
}

/** What the author has written, as long as it stands. */
const written = new Map<EditorJSONBase, Written>();

const has_id = (place: EditorJSONBase) => !!place._child('id').cache;

function holder_of(place: EditorJSONBase): EditorJSONBase | undefined {
  let holder = place._parent;
  while (holder && !has_id(holder)) holder = holder._parent;
  return holder ?? undefined;
}

export function follow_edit({ place, before, after }: Edit): void {
  for (const other of written.keys()) {
    if (other._path().startsWith(`${place._path()}.`)) written.delete(other);
  }
  if (after === null || (is_record(after) && place.__name !== STEPS)) {
    written.delete(place);
    return;
  }
  const known = written.get(place);
  const old = words_in(place, before);
  const own = [...words_in(place, after)].filter(
    ([at, word]) => known?.words.has(at) || old.get(at) !== word,
  );
  const holder = known ? known.holder : holder_of(place);
  written.set(place, { words: new Map(own), holder });
  if (!known) follow(place, holder);
}

const follow = (place: EditorJSONBase, holder = place): void =>
  // An edit of the author's own is noted right after the change.
  holder.once_change(() => queueMicrotask(() => look(place)));

function look(place: EditorJSONBase): void {
  const own = written.get(place);
  if (!own) return;
  const { words, holder } = own;
  const now = holder && !has_id(holder) ? new Map() : words_in(place, place.cache);
  const lost = [...words].find(([at, word]) => now.get(at) !== word);
  if (!lost) {
    follow(place, holder);
    return;
  }
  written.delete(place);
  const [at, word] = lost;
  const name = at.split('.').at(-1) || place.__name;
  tell(`A colleague has changed “${expand(name)}”, where you wrote “${word}”`);
}
