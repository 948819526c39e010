/** Colours and fonts that an app names by itself, by variant and id. */
export const DEFAULT_USER_TOKENS = { default: {} };
/** Stands behind the name of a token that was deleted. */
export const DELETED_USER_TOKEN_STRING = ' (DELETED)';
export const MAX_TOKEN_NAME_LENGTH = 30;
export const MAX_TOKEN_DESC_LENGTH = 100;
