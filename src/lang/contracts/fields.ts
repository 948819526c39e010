import type { AuthorValue } from './values';

/** When a field of a definition is evaluated: at once, by a function handed over, or not at all. */
type EvalType = 'VALUE' | 'THUNK' | 'SKIP';

/** One field of a definition. An absent flag counts as false. */
export interface FieldRecord {
  /** The value while none is stored. */
  default?: AuthorValue;
  prop_type?: EvalType;
  /** The author may leave the field empty. */
  optional?: boolean;
  only_edit_mode?: boolean;
  no_states?: boolean;
  /** The field belongs to an element's style. */
  in_style?: boolean;
  prop_not_in_style?: boolean;
  /** An element's own value wins over its style's also in apps of old versions. */
  allow_overrides?: boolean;
  /** A state that sets the field to nothing applies all the same. */
  allow_empty_condition?: boolean;
  /** Evaluated also while the server makes a page's HTML. */
  in_pageservice?: boolean;
  no_plugin?: boolean;
  validation_fn?: (value: AuthorValue) => boolean;
  /** How the editor's property panel shows the field. */
  editor?: string;
  dynamic?: boolean;
}

/** "DETECT" evaluates whatever properties are stored. */
export type FieldNames = Record<string, FieldRecord> | 'DETECT';
