import type { AuthorValue } from '@/lang/types';

/** One condition on the things of a search. All of a list apply. */
export interface SearchConstraint {
  /** A field, or one of the special keys; absent where `opts` joins others. */
  key?: string;
  constraint_type?: string;
  value?: AuthorValue;
  opts?: SearchConstraint[];
  /** The id of the type of the tested value. */
  self?: string;
}
