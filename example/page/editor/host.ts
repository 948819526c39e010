/*
 * Builds the object through which the runtime reaches the editor, and puts a few functions into
 * the global scope as soon as it is loaded. Selecting goes through the router's address, the
 * element instances come from what the canvas has drawn, and edits are noted by the undo module
 * while the saving status follows the unsaved writes. Much of what the runtime may call has no
 * effect here and shares one empty function.
 */
import { evaluate_condition } from '@/client/debugger/evaluate_condition';
import { SavingStatuses } from '@/constants/mobile_views';
import { currentRoot } from '@/editor/current_root';
import { setOverrideWarning, setSavingStatus } from '@/editor/editor_signals';
import type { EditorGlobals, EditorLib, UndoStack } from '@/editor/host';
import { router } from '@/editor/router';
import { appquery } from '@/lang/appquery';
import { EditorJSON, unsaved_writes } from '@/lang/editor_json';
import type { Page } from '@/lang/elements/Page';
import { create } from '@/lang/nodes';
import type { LibObject } from '@/lib';
import type { AppData } from '@/mobile/app_data';
import { FakeKey, MakeKey, WaitFor } from '@/u/shared/async/k_async';
import { get_or_make } from '@/u/shared/get_or_make';
import { UUID } from '@/u/shared/ids';
import { weight_of } from '@/webfonts/faces';
import { check_issues } from './check_issues.ts';
import { derived } from './derived.ts';
import { drawn } from './drawn.ts';
import { get_set } from './sets.ts';
import { note } from './undo.ts';

/* What the runtime asks of an editor's page, in its smallest form. */

/** Where authors work. Phones have "live". */
export const VERSION = 'test';

const nothing = () => {};

/**
 * The selection lives in the address alone, so there is no second copy to keep in step.
 */
const select = (id: string) => router().setEditorSearchParams({ elements: id });

/** The author sees that his work isn't saved yet, and when it is. */
function follow_saving(): void {
  // Set before the wait begins: if nothing is left to write, the wait may end at once, and
  // "saving" must not come after "saved".
  setSavingStatus(SavingStatuses.SAVING);
  WaitFor(unsaved_writes, () => {
    setOverrideWarning(null);
    setSavingStatus(SavingStatuses.SAVED);
  });
}

const undostack: UndoStack = {
  WRITE: 'write',
  CONFLICTS_ONLY: 'conflicts',
  reported_error_saving: false,
  get_write_mode: () => 'write',
  note,
  // Asked for a key, it also starts the saving status, so the author sees the state of an edit
  // without a separate call.
  make_pending_key() {
    follow_saving();
    return MakeKey(null, 'an edit');
  },
  commit: nothing,
  commit_merge: nothing,
  /** The steps behind it move up: a gap would end the workflow. */
  execute(_name, { id }: { id?: string }) {
    const event = appquery.action(id)?.event();
    // Without an event the list is empty, and the optional call below then writes nothing.
    const left = [...(event?.actions() ?? [])].filter((action) => action.id() !== id);
    // Spreading the list into a record numbers the steps anew: of 0, 1 and 2 without 1 there
    // remain 0 and 1, the latter holding what was 2.
    event?.json.child('actions').set({ ...left.map((action) => action.raw()) });
  },
};

/** What the runtime calls in the global scope. */
const globals: EditorGlobals = {
  MessagePanel: (title, message) => window.alert(`${title}\n\n${message}`),
  change_to_version: nothing,
};
Object.assign(globalThis, globals);

/** "Lato-Bold" is the variant "700" of "Lato". */
function catalogue_of(app_fonts: Record<string, string> = {}): EditorLib['font_catalogue'] {
  const families = new Map<string, Record<string, string>>();
  for (const [name, address] of Object.entries(app_fonts)) {
    // A name without a hyphen is taken as the regular variant: "Lato" is read like "Lato-Regular".
    const [family = '', variant = 'Regular'] = name.split('-');
    // A variant whose weight isn't known is filed under its own name in lower case. Weight "400"
    // is filed as "regular".
    const weight = weight_of(variant) ?? variant.toLowerCase();
    Object.assign(
      get_or_make(families, family, () => ({})),
      { [weight === '400' ? 'regular' : weight]: address },
    );
  }
  return [...families].map(([family, files]) => ({ family, files }));
}

/**
 * The session id is made once for each host and stays the same for all who ask it.
 */
export function editor_host({ appjson, app_fonts }: AppData): Partial<LibObject> & EditorLib {
  const appname = appjson._id;
  const session_id = UUID();
  const app = () => create('ApplicationVersion', EditorJSON(appname, VERSION));
  return {
    app,
    derived,
    undostack,
    apptests: { check_issues },
    appname: () => appname,
    app_version: () => VERSION,
    app_domain: () => window.location.hostname,
    is_edit_mode: () => true,
    design_tab_is_ready: FakeKey(),
    design_tab: {
      select_to_edit: select,
      // An empty id stands for no selection.
      clear_selection: () => select(''),
      set_edited_element: (element) => select(element.id() ?? ''),
      root_width: () => {
        const root = currentRoot() as Page | null;
        // A mobile root is 390 wide. Others have their default width, and 1000 if that is zero or
        // absent, or if there is no root at all.
        return root?.is_mobile() ? 390 : root?.default_width() || 1000;
      },
      get_root: () => currentRoot() as Page | null,
      // Gives undefined as long as the canvas has drawn nothing.
      get_instance: (element) => drawn()?.find_instance_by_id_no_retry(element.id() ?? ''),
      current_editor_canvas: () => null,
      is_state_shown: () => false,
      is_active: () => true,
      get_responsive_version: () => 1,
      allow_issue_indexer_runs: () => true,
      keep_showing: nothing,
      open_elements_tree: nothing,
      show_new_field_dialog: nothing,
      show_new_state_dialog: nothing,
      show_delete_state_dialog: nothing,
      show_replace_type_panel: nothing,
    },
    design_canvas: { locked_elements: {} },
    appchange: { gen_name: (_parent, type) => type.replace(/(?<=[a-z])(?=[A-Z])/g, ' ') },
    changes: { set_id_cache: nothing },
    property_editor: { select_tab: nothing },
    // The condition is evaluated when asked for and not when the checker is made, so it goes by
    // the node's values at that time.
    getChecker: (node, name) => ({
      condition: () => evaluate_condition(node.get_field_metadata?.()?.[name]?.condition, node),
    }),
    font_catalogue: catalogue_of(app_fonts),
    settings_tab: { open_subtab: nothing },
    sets: {
      get_set,
      Option: class {
        readonly display: string;
        readonly value: unknown;
        constructor(display: string, value: unknown) {
          [this.display, this.value] = [display, value];
        }
      },
    },
    // The dialog blocks, so `on_yes` has run before this returns; after a refusal nothing is
    // called.
    ask(question, on_yes) {
      if (window.confirm(question)) on_yes();
    },
    switch_to_reusable: nothing,
    upgrade_responsive: nothing,
    show_plugin_keys: nothing,
    show_privacy_role: nothing,
    get_session_id: () => session_id,
    current_user_rights: { permissions: { app: 'all' } },
  };
}
