import { WaitFor } from '@/u/shared/async/k_async';
import type { EditorJSONBase } from './base';
import { Places } from './changes';

/** An edit that is to be made. */
interface Edit {
  root: EditorJSONBase;
  path: string;
  is_loaded: boolean;
  make(): void;
}

const waiting = new Set<Edit>();

/**
 * Makes an edit once its place is loaded. Those that touch each other are made in the order in which
 * they were asked for, whichever place is loaded first.
 */
export function when_loaded(node: EditorJSONBase, make: () => void): void {
  const edit: Edit = { root: node._root, path: node._path(), is_loaded: false, make };
  waiting.add(edit);
  WaitFor(node.ready_key(), () => {
    edit.is_loaded = true;
    make_loaded(edit.root);
  });
}

function make_loaded(root: EditorJSONBase): void {
  const held = new Places();
  for (const edit of waiting) {
    if (edit.root !== root) continue;
    if (edit.is_loaded && !held.meet(edit.path)) {
      waiting.delete(edit);
      edit.make();
    } else held.add(edit.path);
  }
}
