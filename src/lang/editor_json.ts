import { safe_register } from '@/shared/safe_require';
import { WaitFor } from '@/u/shared/async/k_async';
import { edit_mode_only } from '@/u/shared/run_environment';
import type { IdNode } from './editor_json/id';
import { prepare_hardcoded, save_app_to_server } from './editor_json/local';
import { EditorNode } from './editor_json/node';
import { save_what_was_left } from './editor_json/save';
import {
  ensure_stable,
  get_stable_list,
  open_modifications_key,
  unsaved_writes,
  wait_for_stable,
} from './editor_json/stable';
import { compare_simplified, firebase_compare } from './editor_json/values';
import { VirtualEditorNode } from './editor_json/virtual';

edit_mode_only();

/*
 * The definition of an app as its author edits it: loaded piece by piece, and followed by whoever reads
 * it. His edits are sent, and those of others arrive.
 */

const roots = new Map<string, EditorNode>();
const name_of = (appname: string, app_version: string) => `${appname}_${app_version}`;

/** The whole definition of one version of an app. */
export function EditorJSON(appname: string, app_version: string): EditorNode {
  const name = name_of(appname, app_version);
  const known = roots.get(name);
  if (known) return known;
  const root = new EditorNode(null, '', { appname, app_version });
  roots.set(name, root);
  root.open();
  if (root._save_to_server) save_what_was_left(root);
  else prepare_hardcoded(root, () => EditorJSON(appname, 'live'));
  return root;
}

/** The place that has the id. */
export const EditorJSON_ID = (appname: string, app_version: string, id: string): IdNode =>
  EditorJSON(appname, app_version).by_id(id);

/** A tree of its own, which nobody saves. */
export const VirtualEditorJSON = (): VirtualEditorNode => new VirtualEditorNode();

/** Tells which version the editor shows. Nothing of another is loaded or written. */
export function set_current_editor_json_version(
  appname: string,
  app_version: string,
  previous?: string | null,
): void {
  if (previous) roots.get(name_of(appname, previous))?.set_unloaded_status_for_version(true);
  roots.get(name_of(appname, app_version))?.set_unloaded_status_for_version(false);
}

/** Gives up what was edited and not saved. */
function reset_temp_location(
  appname: string,
  app_version: string,
  callback: (error?: unknown) => void,
): void {
  WaitFor(open_modifications_key, () => {
    const root = EditorJSON(appname, app_version);
    root.reset_local_changes();
    root.mark_invalid().callback((error) => callback(error ?? undefined));
  });
}

export {
  compare_simplified,
  ensure_stable,
  firebase_compare,
  get_stable_list,
  open_modifications_key,
  save_app_to_server,
  unsaved_writes,
  wait_for_stable,
};

if (globalThis.window) Object.assign(window, { reset_temp_location });

safe_register('./lang/editor_json', {
  EditorJSON,
  EditorJSON_ID,
  VirtualEditorJSON,
  set_current_editor_json_version,
  compare_simplified,
  ensure_stable,
  firebase_compare,
  get_stable_list,
  open_modifications_key,
  save_app_to_server,
  unsaved_writes,
  wait_for_stable,
});
