import { createMemo, createRoot, createSignal } from 'solid-js';
import type { Root } from '@/lang/elements/Root';
import type { API } from '@/lang/workflow/API';
import { edit_mode_only } from '@/u/shared/run_environment';

edit_mode_only();

type CurrentRoot = () => Root | API | null | undefined;

const [registered, register] = createSignal<CurrentRoot>();

/** The page, the reusable element or the backend workflows that the author has open. */
export const currentRoot: CurrentRoot = () => registered()?.();

/** The editor's router tells how the root follows from the address. */
export function setCurrentRoot(root: CurrentRoot): void {
  register(() => root);
}

export const currentRootId = createRoot(() => createMemo(() => currentRoot()?.id() ?? null));

/** Whether the tab of workflows is open. */
export const [isWfTabActive, setWFTabActive] = createSignal(false);
