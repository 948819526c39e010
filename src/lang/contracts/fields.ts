import type { AuthorValue } from './values';

/** When a field of a definition is evaluated: at once, by a function handed over, or not at all. */
type EvalType = 'VALUE' | 'THUNK' | 'SKIP';

export interface FieldRecord {
  default?: AuthorValue;
  prop_type?: EvalType;
  optional?: boolean;
  only_edit_mode?: boolean;
  no_states?: boolean;
  [member: string]: unknown;
}

/** "DETECT" evaluates whatever properties are stored. */
export type FieldNames = Record<string, FieldRecord> | 'DETECT';
