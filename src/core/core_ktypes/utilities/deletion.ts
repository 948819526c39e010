import { type EditedApp, editor_lib } from '@/editor/host';
import type { AppNode } from '@/lang/nodes';

/* An author deletes what he has defined where expressions offer it, once he has agreed. */

function ask_first(kind: string, display: string | null, remove: () => void): void {
  const { app, ask } = editor_lib();
  ask(`Delete ${kind} ${display}?`, () => {
    remove();
    (app() as EditedApp).commit();
  });
}

interface Part extends AppNode {
  display(): string | null;
}

/** Things and options keep what they store under it. */
export const delete_marked = (kind: string, part: Part): void =>
  ask_first(kind, part.display(), () => part.json.child('deleted').set(true));

export const delete_whole = (kind: string, part: Part): void =>
  ask_first(kind, part.display(), () => part.json.set(null));
