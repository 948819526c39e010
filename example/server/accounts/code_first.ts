/** Told to somebody who has shown his password, and no second factor. */
export const CODE_FIRST = 'Please enter your code first.';
