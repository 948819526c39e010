import type { Location, NavigateOptions } from '@solidjs/router';
import * as runmode_router from './runmode_router';

type Value = string | number | boolean | null | undefined;

/**
 * The author's place in the editor, which its address keeps: the open page or reusable element
 * ("name", "type"), the main tab, the selected elements and the open workflow item.
 */
export interface EditorRouter {
  renderEditorRouter(): void;
  getEditorSearchParam(name: string): string | null;
  /** What has no value is taken out of the address. `callback` runs once the author is there. */
  setEditorSearchParams(
    values: Record<string, Value>,
    options?: Partial<NavigateOptions>,
    callback?: () => void,
  ): void;
  /** With `no_stack`, the way that led here is forgotten. */
  navigateToWfItem(id: string, no_stack?: boolean): void;
  /**
   * With which values of other parameters a parameter belongs. With `saves`, its value waits while it
   * doesn't.
   */
  registerParameterDependency(
    name: string,
    dependencies: Record<string, readonly string[]>,
    saves?: boolean,
  ): void;
  /** All that changes in the address when this parameter does. */
  getParameterUpdates(
    route: { query: Record<string, string | string[] | undefined> },
    name: string,
    value: string,
  ): Record<string, string | null>;
  updateSavedValue(name: string, value: string): void;
  /** The parameter in the address from which the author came. */
  previousSearch(name: string): string | null | undefined;
  getEditorPathname(): string | null;
  /** From now on each root keeps what the parameter selects in it. */
  createRootSelectionsTracker(name: string): void;
  readonly editorLocation: Location | undefined;
  /** By root, then by parameter: the ids that were selected last. */
  readonly pageMapping: Record<string, Record<string, string | string[]>>;
  /** In place of a root's id, while none is open. */
  readonly MISSING_ROOT_ID: string;
}

let current: EditorRouter = runmode_router;

/** The editor's page hands over `editor/editor_router` when it starts, so that nobody else loads it. */
export function registerEditorRouter(router: EditorRouter): void {
  current = router;
}

export const router = (): EditorRouter => current;
export default router;
