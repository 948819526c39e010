/** In place of one option of a set: all of them. */
export const ALL_OPTIONS = 'all values';
