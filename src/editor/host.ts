import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import { type LibObject, or_throw } from '@/lib';
import type { Key } from '@/u/shared/async/k_async';

/*
 * The editor's page is no part of the runtime: canvas, panels, undo stack and dialogs come from it. All
 * that the runtime asks of it is written here, and nothing else is asked.
 */

/** The middle of the editor's page: a page or view, as it is being made. */
export interface DesignTab {
  /** The width of the root that is shown, in pixels. */
  root_width(): number;
  get_root(): Root | null | undefined;
  /** The element as the canvas shows it. */
  get_instance(element: GenericElement): ElementInstance | null | undefined;
  current_editor_canvas(): EditorCanvas | null | undefined;
  select(element: GenericElement): void;
  /** "responsive" while the preview of other window widths is open. */
  responsive_mode_box?(): string;
  /** With what an element in the state that is being edited is evaluated. */
  get_state_eval_context?(): object;
  allow_issue_indexer_runs?(): boolean;
  issue_checker_on?: boolean;
}

export interface EditorCanvas {
  /** The box around an element, by the element's id. */
  getWrapper(element_id: string): HTMLElement | null | undefined;
}

export interface UndoStack {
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
  design_tab: DesignTab;
  /** Turned once the design tab is there. */
  design_tab_is_ready: Key;
  /** Whether an element is locked, by its id. */
  design_canvas: { locked_elements: Record<string, boolean | undefined> };
  /** `Option` makes one choice; `get_set` gives the maker of all choices of a kind. */
  sets: { get_set(name: string): AuthorValue; Option: AuthorValue };
  undostack: UndoStack;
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
  /** Lets the whole definition be loaded at once. */
  enable_loading_root?: boolean;
}

/** For code that only runs within the editor. */
export const editor_lib = (): LibObject & EditorLib => or_throw() as LibObject & EditorLib;

/** For code that runs elsewhere, too: a phone and a published page have none of it. */
export const editor_parts = (): Partial<EditorLib> => or_throw() as LibObject & Partial<EditorLib>;

export const editor_globals = (): EditorGlobals => globalThis as unknown as EditorGlobals;
