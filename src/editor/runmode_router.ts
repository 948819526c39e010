/*
 * Answers for `router()` until `registerEditorRouter` puts another in its place. `router.ts` takes
 * the module itself as an `EditorRouter`, so the exports together must fit that interface. Changes
 * are dropped and questions get an empty answer.
 */
import type { EditorRouter } from './router';

/* Where no editor runs, there is no place in it. */

export const MISSING_ROOT_ID = '<missing root>';
export const editorLocation: EditorRouter['editorLocation'] = undefined;
export const pageMapping: EditorRouter['pageMapping'] = {};

const nothing = (): void => {};
const none = (): null => null;

export const renderEditorRouter = nothing;
/**
 * The `callback` is dropped too: nothing that waits for it will run.
 */
export const setEditorSearchParams = nothing;
export const navigateToWfItem = nothing;
export const registerParameterDependency = nothing;
export const updateSavedValue = nothing;
export const previousSearch = (): undefined => undefined;
export const createRootSelectionsTracker = nothing;
export const getEditorSearchParam = none;
export const getEditorPathname = none;
export const getParameterUpdates: EditorRouter['getParameterUpdates'] = () => ({});
