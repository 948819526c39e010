export { KEY_CODE_TO_CHAR } from './key_names';

/** Settings that limit how deep workflows may start each other. */
export const MAX_RECURSIVE_WORKFLOW_DEPTH_LIVE = 'max_recursive_workflow_depth_live';
export const MAX_RECURSIVE_WORKFLOW_DEPTH_TEST = 'max_recursive_workflow_depth_test';

/** Where an uncaught error of a workflow arose. */
export const ERROR_SOURCES = {
  GENERAL_WORKFLOW: 'general_workflow',
  ELEMENT_WORKFLOW: 'element_workflow',
  ELEMENT: 'element',
} as const;
export type ErrorSource = (typeof ERROR_SOURCES)[keyof typeof ERROR_SOURCES];

/** What an event for unhandled errors may catch, with the captions that the owner chooses from. */
export const ERROR_CATCHER_TYPES: ReadonlyMap<string, string> = new Map([
  ['all_wf_errors', 'Any workflow error'],
  ['element_wf_errors', 'Element workflow errors only'],
]);

export const DEFAULT_CATCHER_TYPE = 'element_wf_errors';

export const CAUGHT_ERROR_SOURCES: ReadonlyMap<string, readonly ErrorSource[]> = new Map([
  ['all_wf_errors', ['general_workflow', 'element_workflow', 'element']],
  ['element_wf_errors', ['element_workflow', 'element']],
]);

/** Shown to the user when the server could not do its part of a workflow. */
export const WORKFLOW_FAILED_SERVERSIDE =
  "We weren't able to complete your action.  Please try again...";

/** Failures that need no report when the user did not cause the run. */
export const ALLOWED_WORKFLOW_FAILURES: readonly string[] = [WORKFLOW_FAILED_SERVERSIDE];
