/** Passed by a dropdown that asks an operator for its description: lists then say ":each item". */
export const DROPDOWN_DESCRIPTION_CONTEXT = 'DROPDOWN_OPTIONS';

/** Id of a workflow's single unnamed parameter: the thing passed to it, or an event's error. */
export const LEGACY_PARAM_ID = '_LEGACY_';

/** Steps above which a seeded draw is slow enough to warn about. */
export const SLOW_RANDOM_LENGTH = 100000;
