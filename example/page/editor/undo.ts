import { createSignal } from 'solid-js';
import type { Edit } from '@/editor/host';
import type { StoredJSON } from '@/lang/contracts/values';
import type { EditorJSONBase } from '@/lang/editor_json/base';
import { firebase_compare } from '@/lang/editor_json/values';
import { merged_steps, STEPS } from '@/lang/editor_json/workflow_steps';
import { is_record } from '@/u/shared/k_object';
import { follow_edit, tell } from './overwritten.ts';

/* What the author has done since he opened the editor, so that he can take it back, and do it again. */

/** All that is edited at once is one step. */
type Step = Edit[];

const [done, set_done] = createSignal<Step[]>([]);
const [undone, set_undone] = createSignal<Step[]>([]);
let step: Step | undefined;

/** What is only tried out belongs to no app, and the index follows the definition by itself. */
const is_of_author = ({ place }: Edit) => place.appname() && !place._path().startsWith('_index');

export function note(edit: Edit): void {
  if (!is_of_author(edit)) return;
  if (!step) {
    const begun: Step = [];
    step = begun;
    set_done((steps) => [...steps, begun]);
    set_undone([]);
    setTimeout(() => {
      if (step === begun) step = undefined;
    });
  }
  step.push(edit);
  follow_edit(edit);
}

/** Gives whether there was anything to take back. */
function take_back(from: typeof done, set_from: typeof set_done, set_to: typeof set_done): boolean {
  const last = from().at(-1);
  if (!last) return false;
  set_from((steps) => steps.slice(0, -1));
  const back: Step = [];
  step = back;
  for (const { place, before, after } of [...last].reverse()) restore(place, after, before);
  step = undefined;
  if (back.length) set_to((steps) => [...steps, back]);
  // Instead of it an older step would go, perhaps on a page that nobody looks at.
  else if (last.some(({ before, after }) => !firebase_compare(before, after))) {
    tell('A colleague has changed since what you would take back');
  } else take_back(from, set_from, set_to);
  return true;
}

/** What a colleague has changed since is his. */
function restore(place: EditorJSONBase, made: StoredJSON, before: StoredJSON): void {
  if (firebase_compare(made, before)) return;
  if (place.__name === STEPS) {
    place._set(merged_steps(made, before, place.cache));
    return;
  }
  // Where something was deleted, a colleague may have left a part that he was at work on.
  const parts = made ?? (is_record(place.cache) ? {} : null);
  if (is_record(parts) && is_record(before)) {
    for (const key of Object.keys({ ...parts, ...before })) {
      restore(place._child(key), parts[key] ?? null, before[key] ?? null);
    }
  } else if (firebase_compare(place.cache, made)) place._set(before);
}

export const undo = () => take_back(done, set_done, set_undone);
export const redo = () => take_back(undone, set_undone, set_done);
export const can_undo = () => done().length > 0;
export const can_redo = () => undone().length > 0;
