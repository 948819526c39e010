import type { AuthorValue } from '@/lang/contracts/values';

const unchecked = ['', 'false', 'no', 'null', 'none', 'undefined'];

/** Whether a checkbox with that value is checked: a text may come from a field of any type. */
export const is_checked = (value: AuthorValue): boolean =>
  typeof value === 'string' ? !unchecked.includes(value.toLowerCase()) : !!value;
