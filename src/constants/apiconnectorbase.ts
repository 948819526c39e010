/** The type of a field that an author left out of a call's results. */
export const IGNORE_FIELD = '_ignore';

// For code that comes with an app.
export const PUBLIC_ONLY = 'public_only';
export const PRIVATE_ONLY = 'private_only';
export const API_RESPONSE_HARD_LIMIT = 10000;
