/*
 * Solid signals and one store at module level hold the state that the editor's screens share, so
 * all importers read and write the same values. A saving status and its suffix flow through two
 * memos, one for the text and one for the warning, and two effects pass the results to the status
 * bar. Importing the module already runs edit_mode_only, reads the address and listens for
 * resizes.
 */
import { createEffect, createMemo, createRoot, createSignal } from 'solid-js';
import { createStore, reconcile } from 'solid-js/store';
import { SavingStatuses } from '@/constants/mobile_views';
import { color_simple_status, show_simple_status } from '@/core/status_bar';
import { edit_mode_only } from '@/u/shared/run_environment';
import { get_text } from './editor_language';
import { type EditorAddress, readUrl } from './editor_url';

edit_mode_only();

/*
 * What the editor's screens share beside the app's definition. Each value ends with the page.
 */

type SavingStatus = (typeof SavingStatuses)[keyof typeof SavingStatuses];

const [savingStatus, set_status] = createSignal<SavingStatus>();
const [status_suffix, set_suffix] = createSignal<string | null>(null);
/** Null leaves it to the status whether the author is warned. */
const [warning_override, setOverrideWarning] = createSignal<boolean | null>(null);

export { savingStatus, setOverrideWarning };

export function setSavingStatus(status: SavingStatus | undefined, suffix?: string | null): void {
  set_status(() => status);
  // A call without a suffix clears the former one, so that none outlives the status it came with.
  set_suffix(suffix || null);
}

const { innerWidth, innerHeight } = globalThis.window ?? {};
export const [screenWidth, setScreenWidth] = createSignal(innerWidth);
export const [screenHeight, setScreenHeight] = createSignal(innerHeight);

export const DEFAULT_ZOOM = 100;
/** Of the canvas. */
export const [zoomPercentage, setZoomPercentage] = createSignal(DEFAULT_ZOOM);

const [collapsedFolders, set_folders] = createStore<Record<string, boolean>>({});

export { collapsedFolders };
/**
 * A plain set would merge the record into the store; reconcile also removes the folders that the
 * new record lacks.
 */
export const setCollapsedFolders = (folders: Record<string, boolean>): void =>
  set_folders(reconcile(folders));
/**
 * A folder that the store doesn't know yet is undefined there, so its first toggle stores true.
 */
export const toggleFolderState = (name: string): void =>
  set_folders(name, (is_collapsed) => !is_collapsed);

export const [editorStateUrl, setEditorStateUrl] = createSignal<EditorAddress | undefined>(
  globalThis.document?.location?.href ? readUrl() : undefined,
);

/** Changed by whoever wants the app's interfaces fetched anew. */
export const [refetchAppInterfacesSignal, setRefetchAppInterfacesSignal] = createSignal(0);

const warns: readonly (string | undefined)[] = [SavingStatuses.READ_ONLY, SavingStatuses.TIMEOUT];

/**
 * Memos and effects made outside a component need an owner, which createRoot gives them. Its
 * dispose function isn't taken, so they run as long as the page.
 */
export const { savingStatusText, savingStatusWarning } = createRoot(() => {
  const savingStatusText = createMemo(() => {
    const status = savingStatus();
    return status ? `${get_text(status) ?? ''}${status_suffix() ?? ''}` : '';
  });
  // An override of false silences even a timeout, and true warns at any status; only null reaches
  // the list.
  const savingStatusWarning = createMemo(
    () => warning_override() ?? warns.includes(savingStatus()),
  );
  createEffect(() => show_simple_status(savingStatusText()));
  createEffect(() => color_simple_status(savingStatusWarning() ? 'red' : ''));
  return { savingStatusText, savingStatusWarning };
});

globalThis.window?.addEventListener?.('resize', () => {
  setScreenWidth(window.innerWidth);
  setScreenHeight(window.innerHeight);
});
