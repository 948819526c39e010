/** Begins the error for a definition that nobody registered: callers recognise it by this text. */
export const MISSING_PLUGIN = 'could not find plugin';
