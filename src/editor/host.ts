import type { SubTabKey } from '@/constants/settings_subtabs';
import type { ElementInstance } from '@/core/element_instance';
import type { ApplicationVersion } from '@/lang/app/ApplicationVersion';
import type { Choices, DropdownItem } from '@/lang/contracts/fields';
import type { PluginField } from '@/lang/contracts/plugin_definition';
import type { AuthorValue, JSONNode, StoredJSON } from '@/lang/contracts/values';
import type { EditorJSONBase } from '@/lang/editor_json/base';
import type { CustomState } from '@/lang/elements/CustomState';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import type { Expression } from '@/lang/expressions/Expression';
import type { AppNode, HasProperties } from '@/lang/nodes';
import type { PrivacyRole } from '@/lang/types/PrivacyRole';
import type { Action } from '@/lang/workflow/Action';
import { type LibObject, or_throw } from '@/lib';
import type { Key } from '@/u/shared/async/k_async';

/*
 * The editor's page is no part of the runtime: canvas, panels, undo stack and dialogs come from it. All
 * that the runtime asks of it is written here, and nothing else is asked.
 */

/** The middle of the editor's page: a page or view, as it is being made. */
interface DesignTab {
  /** The width of the root that is shown, in pixels. */
  root_width(): number;
  get_root(): Root | null | undefined;
  /** The element as the canvas shows it. */
  get_instance(element: GenericElement): ElementInstance | null | undefined;
  current_editor_canvas(): EditorCanvas | null | undefined;
  /** Whether the author has switched the state on, to see what it looks like. */
  is_state_shown(element: GenericElement, state: AuthorValue): boolean;
  /** Whether it is the tab that is open. */
  is_active(): boolean;
  /** Of the layout of the root that is shown. */
  get_responsive_version(): number;
  clear_selection(): void;
  /** Selects the element, by its id, and opens its panel. */
  select_to_edit(element_id: string): void;
  /** Opens the panel of the element, whatever is selected. */
  set_edited_element(element: GenericElement): void;
  /** Shows the element on the canvas, although it starts hidden. */
  keep_showing(element: GenericElement): void;
  open_elements_tree(): void;
  /** Once the author has opened it. */
  elements_tree?: { select(element_id: string, source: 'elements_tree'): void } | null;

  show_new_field_dialog(request: NewFieldRequest, callback: DialogCallback): void;
  show_new_state_dialog(request: NewStateRequest, callback: DialogCallback): void;
  /** Asks the author, and deletes the state. */
  show_delete_state_dialog(state: CustomState): void;
  /** Offers the types that can take the element's place. */
  show_replace_type_panel(element: GenericElement): void;

  /** "responsive" while the preview of other window widths is open. */
  responsive_mode_box?(): string;
  /** With what an element in the state that is being edited is evaluated. */
  get_state_eval_context?(): object;
  /** Issues are looked for, which is so unless this says otherwise. */
  issue_checker_on?: boolean;
  /** Whether there is time for that now. */
  allow_issue_indexer_runs(): boolean;
}

/** With an error when nothing was made, else with the stored name of what was. */
export type DialogCallback = (error: unknown, made?: string) => void;

interface DialogRequest {
  /** That are selected on the canvas and concerned. */
  elements: GenericElement[];
  /** Whether an operator of an expression is asked for. */
  is_message: boolean;
}
interface NewFieldRequest extends DialogRequest {
  /** The id of the data type that gets the field. */
  type: string;
  /** Who asks, for the editor's analytics. */
  source: string;
}
interface NewStateRequest extends DialogRequest {
  /** The element that gets the state. */
  element: GenericElement;
}

interface EditorCanvas {
  /** The box around an element, by the element's id. */
  getWrapper(element_id: string): HTMLElement | null | undefined;
  /** "overwrite" ends the selection of all others. */
  select(element: GenericElement, mode: 'overwrite'): void;
  /** A locked element can't be dragged. */
  set_locked(element_id: string, is_locked: boolean): void;
}

/** Sets of choices that the editor's page knows, each a class by its name. */
export interface EditorSets {
  CustomFields: new (options: { ktype_name: string; field_kind: 'writeable' }) => Choices;
  /** Those choices of another set that pass the test, which gets what would be stored. */
  Filtered: new (
    set: Choices,
    keeps: (value: string) => boolean,
  ) => Choices;
  /** All elements of the page that has the node, unless types are given. */
  PageElementsByType: new (
    node: AppNode | null,
    types?: readonly string[],
  ) => Choices;
  /** From what is stored to how it is shown. */
  Object: new (
    choices: Record<string, string>,
  ) => Choices;
  ParentElements: new (element: GenericElement) => Choices;
  /** What the plugin's maker lets authors choose from. */
  PluginChoices: new (
    field: PluginField,
  ) => Choices;
}

/** A change of the definition that this page has made. */
export interface Edit {
  place: EditorJSONBase;
  /** Stored values: what was there before, and what is there now. */
  before: StoredJSON;
  after: StoredJSON;
}

export interface UndoStack {
  /** Told of each edit, so that the author can take it back. */
  note?(edit: Edit): void;
  /** Ends one step of the author. */
  commit(options?: CommitOptions): void;
  /** Adds what was changed to the step before. */
  commit_merge(): void;
  /** Makes a change that the editor's page knows by name, and how to take it back. */
  execute(name: 'RemoveAction', details: object): void;
  /** `WRITE` while edits are saved. */
  get_write_mode(): unknown;
  readonly WRITE: unknown;
  readonly CONFLICTS_ONLY: unknown;
  /** Turned by whoever asked for it, once the write has ended. */
  make_pending_key(): Key;
  reported_error_saving: boolean;
}

/** What the editor's page adds to the lib. */
export interface EditorLib {
  /**
   * An index over the definition as it is edited, for computations. The shipped one knows nothing of
   * what was made since: new pages aren't found by their names there.
   */
  derived: LibObject['derived'];
  /** Where the app is published. */
  app_domain(): string;
  apptests: {
    /** All that is wrong with an element or a workflow and what it holds, to be stored as JSON. */
    check_issues(node: AppNode): object[];
  };
  /** Whether a field of the node applies, as the rows of its panel say. */
  getChecker(node: HasProperties, field: string): { condition(): boolean };
  property_editor: {
    /** Opens a tab of the panel. */
    select_tab(tab: 'appearance' | 'transitions'): void;
  };
  /** The undo stack's record of what has which id. */
  changes: { set_id_cache(place: { json: JSONNode; data: AuthorValue }): void };
  design_tab: DesignTab;
  /** Turned once the design tab is there. */
  design_tab_is_ready: Key;
  /** Whether an element is locked, by its id. */
  design_canvas: { locked_elements: Record<string, boolean | undefined> };
  /** Names what is added: "Tab Item B". */
  appchange: { gen_name(parent: GenericElement | null, type: string): string };
  /** The fonts that authors can choose, with the address of each variant's file. */
  font_catalogue: readonly { family: string; files: Record<string, string> }[];
  settings_tab: { open_subtab(key: SubTabKey): void };
  sets: {
    get_set<Name extends keyof EditorSets>(name: Name): EditorSets[Name];
    /** One choice. */
    Option: new (
      display: string,
      value: AuthorValue,
    ) => DropdownItem;
  };
  undostack: UndoStack;
  /** `on_yes` is called if the author agrees. */
  ask(question: string, on_yes: () => void): void;
  /** Opens the reusable element of that name in the design tab's place of the page. */
  switch_to_reusable(name: string): void;
  /** Takes the author through the change to the newer layout. */
  upgrade_responsive(root: Root): void;
  /** Opens the settings of the plugin, where its keys are entered. */
  show_plugin_keys(plugin_id: string): void;
  /** Opens the data tab on the rules of the role. */
  show_privacy_role(role: PrivacyRole): void;
  /** Of this page. The tree may put another function here. */
  get_session_id(): string;
  /** What the author may do with the app: "can_view". */
  current_user_rights: { permissions: { app: string } };
}

/** What the editor's page publishes in the global scope. */
export interface EditorGlobals {
  /** A notice that the author has to close. */
  MessagePanel(title: string, message: string): void;
  change_to_version(version: string): void;
  /** The newer editor is shown. */
  is_torlet?: boolean;
  /** Lets the whole definition be loaded at once. */
  enable_loading_root?: boolean;
}

/** Why something is deleted, as the app's changelog tells it. */
export interface Deletion {
  user_action: string;
  disable_changelog?: boolean;
}

/** An action of a workflow, with what `editor/editing` adds to it. */
export interface EditedAction extends Action {
  delete(options?: { user_action?: string; parent_user_action?: string; parent_id?: string }): void;
}

/** An element of the definition, with what `editor/editing` adds to it. */
export interface EditedElement extends GenericElement {
  /** Ends one step of the author, who can undo it as a whole. */
  commit(): void;
  delete(options?: Deletion): void;
  new_child_element(id: string, record: object): EditedElement;
  /** Shows the author where it is. */
  find_in_editor_raw(): void;
  /** Takes the element out of the app, and keeps it for when it is wanted again. */
  soft_delete(): void;
  restore(): void;
  soft_deleted(): boolean;
  /** Of those that this element held. */
  soft_deleted_elements(): EditedElement[];
}

interface CommitOptions {
  /** The author can't take the step back. */
  no_undo?: boolean;
}

/** The app's model, with what `editor/editing` adds to it. */
export interface EditedApp extends ApplicationVersion {
  /** Of a new part of the definition. */
  uid(): string;
  set_setting(is_public: boolean, name: string, value: AuthorValue): void;
  commit(options?: CommitOptions): void;
  /** As a part of the step before. */
  commit_merge(): void;
  /** Give the id of what they made. */
  new_page(name: string, options?: { type?: 'Page' | 'MobileView' }): string;
  new_global_element(type: string, record: object): string;
  get_undostack(): UndoStack;
}

/** An element as the redesigned property editor hands it over. */
export interface ElementView {
  readonly node: GenericElement;
  get_static_property(name: string): AuthorValue;
  get_property(name: string): Expression;
  set_property(name: string, value: AuthorValue): void;
  commit(): unknown;
}

/** For code that only runs within the editor. */
export const editor_lib = (): LibObject & EditorLib => or_throw() as LibObject & EditorLib;

/** For code that runs elsewhere, too: a phone and a published page have none of it. */
export const editor_parts = (): Partial<EditorLib> => or_throw() as LibObject & Partial<EditorLib>;

export const editor_globals = (): EditorGlobals => globalThis as unknown as EditorGlobals;
