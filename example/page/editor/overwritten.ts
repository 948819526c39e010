import { createSignal } from 'solid-js';
import type { Edit } from '@/editor/host';
import type { StoredJSON } from '@/lang/contracts/values';
import type { EditorJSONBase } from '@/lang/editor_json/base';
import { expand } from '@/lang/json/shrinks';
import { is_record } from '@/u/shared/k_object';

/* Of two authors who write the same thing the last one wins, and the other one has to hear of it. */

const [told, tell] = createSignal('');
export const overwritten = told;

/** What the author has written, as long as it stands. */
const written = new Map<EditorJSONBase, StoredJSON>();

export function follow_edit({ place, after }: Edit): void {
  for (const other of written.keys()) {
    if (other._path().startsWith(`${place._path()}.`)) written.delete(other);
  }
  if (after === null || is_record(after)) {
    written.delete(place);
    return;
  }
  if (!written.has(place)) follow(place);
  written.set(place, after);
}

const follow = (place: EditorJSONBase): void =>
  // An edit of the author's own is noted right after the change.
  place.once_change(() => queueMicrotask(() => look(place)));

function look(place: EditorJSONBase): void {
  if (!written.has(place)) return;
  const own = written.get(place);
  if (place.cache === own) {
    follow(place);
    return;
  }
  written.delete(place);
  tell(`A colleague has changed “${expand(place.__name)}”, where you wrote “${own}”`);
}
