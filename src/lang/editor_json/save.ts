import { editor_lib } from '@/editor/host';
import type { StoredJSON } from '@/lang/contracts/values';
import { human_friendly, log, error as log_error, warn } from '@/logger';
import { alert } from '@/platform/alert';
import type { Key } from '@/u/shared/async/k_async';
import { OwnerError, Unauthorized } from '@/u/shared/errors';
import { LUID } from '@/u/shared/ids';
import { resume_writes, type WriteReply, write } from '../editor_json_write';
import { update_count } from '../editor_uid_counter';
import type { EditorNode } from './node';
import { told_of_write, type WriteMetadata } from './set';
import { unsaved_writes } from './stable';

/** Sends an edit that the tree has made already. The feed knows of it until it brings it back. */
export function save(
  node: EditorNode,
  value: StoredJSON,
  metadata: WriteMetadata,
  unsaved: Key,
): void {
  const root = node._root;
  const path = node._path();
  const pending = editor_lib().undostack.make_pending_key();
  const id = LUID();
  root.add_change(path, id);
  const change = {
    path: node.path_array(),
    appname: node.appname(),
    app_version: node.app_version(),
    data: value,
    metadata: { ...metadata },
  };
  write(change, (error, reply = {}) => {
    unsaved.turn();
    try {
      if (error) {
        root.cancel_change(path, id);
        report(error, node, value, metadata);
        if (!is_signed_out(error, node)) load_anew_soon(node);
      } else {
        editor_lib().undostack.reported_error_saving = false;
        take_reply(root, path, id, reply);
        node.saved();
      }
    } finally {
      pending.turn();
    }
  });
}

/** Saves what the last page in this tab has left unsaved. The feed brings it, as it does edits of others. */
export function save_what_was_left(root: EditorNode): void {
  resume_writes(root.appname(), root.app_version(), () => {
    const unsaved = unsaved_writes.make(null, 'saving what was left');
    const pending = editor_lib().undostack.make_pending_key();
    return (error) => {
      unsaved.turn();
      pending.turn();
      if (error) report(error, root, null, {});
    };
  });
}

function take_reply(root: EditorNode, path: string, id: string, response: WriteReply): void {
  const { last_change, last_change_date, id_counter } = response;
  if (last_change) root.add_change(path, id, Number.parseInt(String(last_change), 10));
  else {
    log_error('missing last_change!', { response });
    root.cancel_change(path, id);
  }
  root.update_last_change(last_change, last_change_date);
  const count = Number.parseInt(String(id_counter), 10);
  if (count) update_count(root.appname(), count);
}

const refused = new Set<EditorNode>();

/** The author has to see what is stored. Of one request all writes are refused, so they go together. */
function load_anew_soon(node: EditorNode): void {
  if (!refused.size) {
    queueMicrotask(() => {
      const nodes = [...refused];
      refused.clear();
      for (const one of nodes) one.take_back();
    });
  }
  refused.add(node);
}

/** Nothing could be loaded, and the page is about to be left. */
const is_signed_out = (error: unknown, node: EditorNode): boolean =>
  error instanceof Unauthorized &&
  !node.is_version_unloaded() &&
  editor_lib().current_user_rights.permissions.app !== 'can_view';

/** The author is told once, and again when a save has succeeded since. */
function report(error: unknown, node: EditorNode, value: StoredJSON, metadata: object): void {
  const { undostack, location } = editor_lib();
  if (undostack.reported_error_saving) return;
  undostack.reported_error_saving = true;
  if (is_signed_out(error, node)) {
    alert('Oops, your login expired!  Please log in again to continue working on your app...');
    window.location.href = location.get_base_for_vantor();
  } else if (error instanceof Unauthorized) {
    if (node.is_version_unloaded()) {
      warn(
        `Failed to write changes because the version (${node.app_version()}) was unloaded.`,
        told_of_write(node, value, metadata),
      );
    }
  } else if (error instanceof OwnerError) alert(human_friendly(error));
  else {
    log(error);
    alert(
      'Sorry, we ran into an unexpected error trying to save your last change.  Try refreshing the page...',
    );
  }
}
