import { CONFLICT_PATHS } from '@/constants/app_json';
import { VERSION_CONTROL_API_VERSIONS } from '@/constants/version_control';
import { currentRoot } from '@/editor/current_root';
import { editor_lib } from '@/editor/host';
import type { StoredJSON } from '@/lang/contracts/values';
import { is_hardcode } from '@/locations';
import { type LogData, log, warn } from '@/logger';
import {
  applyDefaultsToChangelogEntry,
  type ChangelogEntry,
  may_hold_secrets,
} from '@/shared/version_control/changelog_validation';
import { isLiveVersion } from '@/shared/version_control/multiple_live_versions';
import type { Key } from '@/u/shared/async/k_async';
import { is_record } from '@/u/shared/k_object';
import { appquery } from '../appquery';
import type { EditorJSONBase } from './base';
import { when_loaded } from './in_order';
import { open_modifications_key, unsaved_writes } from './stable';
import { in_one_step } from './steps';
import { firebase_compare, simplify_data } from './values';
import { STEPS } from './workflow_steps';

interface Intent {
  name?: string;
  [detail: string]: StoredJSON;
}

/** What an edit says of itself. Callers may also give the intent alone. */
interface Given {
  intent?: Intent;
  changelog_info?: { version_control_api_version?: number; entry_info?: ChangelogEntry[] };
}

/** What goes to the server beside the value. */
export interface WriteMetadata {
  intent: Intent | undefined;
  version_control_api_version: number;
  changelog_data: ChangelogEntry[];
  /** Of an edit within a workflow: its steps as the author had them. */
  steps_before?: StoredJSON;
}

const { redesign, changelog_write } = VERSION_CONTROL_API_VERSIONS;

function metadata_of(given?: Given | Intent | null): Given {
  if (given && !('name' in given)) return given as Given;
  return {
    intent: (given as Intent) ?? undefined,
    changelog_info: { version_control_api_version: redesign },
  };
}

/** Makes an edit, once the place is loaded, and hands it over to be saved. */
export function set_value(node: EditorJSONBase, value: StoredJSON, given?: Given | Intent): void {
  const metadata = metadata_of(given);
  run_indexers(node);
  if (is_refused(node, value, metadata)) return;
  const setting = open_modifications_key.make(null, 'doing set');
  node.ensure_loading();
  when_loaded(node, () =>
    in_one_step(() => {
      make_edit(node, value, metadata, setting);
    }),
  );
}

function make_edit(node: EditorJSONBase, value: StoredJSON, metadata: Given, setting: Key): void {
  const base_path = node._path();
  const simplified = simplify_data(value, base_path);
  if (firebase_compare(simplified, node.cache, { base_path })) {
    setting.turn();
    return;
  }
  const steps = steps_around(node);
  const steps_before = steps && simplify_data(steps.cache);
  const note_change = undo_note(steps ?? node);
  const saving = unsaved_writes.make(null, 'doing save');
  // A copy: later edits change the tree's, and each leaves as it was made.
  node._set_on_parent(simplify_data(simplified));
  setting.turn();
  note_change?.();
  const is_index = base_path.startsWith('_index');
  const intent = metadata.intent ?? (is_index ? { name: 'Update index' } : undefined);
  const { version_control_api_version = redesign } = metadata.changelog_info ?? {};
  const changelog_data = changelog(base_path, metadata);
  node.post_set_processing(
    simplified,
    {
      intent,
      version_control_api_version,
      changelog_data,
      ...(steps && { steps_before }),
    },
    saving,
  );
}

/** The place of the workflow's steps, when that or something in it is edited. */
function steps_around(node: EditorJSONBase): EditorJSONBase | undefined {
  for (let place: EditorJSONBase | null = node; place; place = place._parent) {
    if (place.__name === STEPS) return place._has_value ? place : undefined;
  }
  return undefined;
}

/** Tells the undo stack, once the edit is made, of the place that holds all that it has changed. */
function undo_note(node: EditorJSONBase): (() => void) | undefined {
  const { undostack } = editor_lib();
  if (!undostack.note) return undefined;
  let place = node;
  // What is no record becomes one for a value below it.
  while (place._parent?._has_value && !is_record(place._parent.cache)) place = place._parent;
  const before = simplify_data(place.cache);
  return () => undostack.note?.({ place, before, after: simplify_data(place.cache) });
}

function changelog(path: string, { changelog_info = {} }: Given): ChangelogEntry[] {
  const { version_control_api_version = 0, entry_info = [] } = changelog_info;
  if (version_control_api_version < changelog_write) return [];
  return entry_info.flatMap((entry) => applyDefaultsToChangelogEntry(path, entry) ?? []);
}

/** What the author has open may follow from places elsewhere. */
function run_indexers(node: EditorJSONBase): void {
  try {
    const shown = editor_lib().design_tab?.get_root() ?? currentRoot();
    if (shown && !node.path().startsWith(shown.json.path())) {
      (shown.json as EditorJSONBase).run_indexers();
    }
  } catch (failure) {
    log(failure);
  }
  node.run_indexers();
}

function is_refused(node: EditorJSONBase, value: StoredJSON, metadata: Given): boolean {
  const path = node._path();
  const { undostack } = editor_lib();
  const mode = undostack.get_write_mode();
  const is_of_conflict =
    CONFLICT_PATHS.some((start) => path.startsWith(start)) ||
    metadata.intent?.name === 'MergeConflict';
  if (mode !== undostack.WRITE && !(mode === undostack.CONFLICTS_ONLY && is_of_conflict)) {
    warn("This app version is read only and can't be written to", { path });
    return true;
  }
  const runs_hardcoded = () => is_hardcode(appquery.appname(), appquery.app_version());
  if (isLiveVersion(node.app_version()) && !runs_hardcoded()) {
    warn('Attempting to write to live version', { path });
    return true;
  }
  if (!node.is_version_unloaded()) return false;
  warn('Attempting to write to an unloaded version', told_of_write(node, value, metadata));
  return true;
}

/** What a log may hold of a write: passwords and keys stay out of it. */
export function told_of_write(node: EditorJSONBase, value: StoredJSON, metadata: object): LogData {
  const path = node._path();
  return {
    path,
    ...(!may_hold_secrets(path) && { value, metadata }),
    app_version: node.app_version(),
    appname: node.appname(),
  };
}
