import type { EditorType } from '@/constants/editor_types';
import type { Expression } from '@/lang/expressions/Expression';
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
  editor?: EditorKind;
  dynamic?: boolean;
}

/** "DETECT" evaluates whatever properties are stored. */
export type FieldNames = Record<string, FieldRecord> | 'DETECT';

/** A kind of control in the editor's property panels. */
export type EditorKind = (typeof EditorType)[keyof typeof EditorType];

/** A property that has to be set or to have a value ("style is solid"), or a test of the node. */
type Test = string | ((target: AuthorValue) => boolean);
/** All of several have to hold. */
export type Condition = Test | Test[] | null | undefined;

export interface DropdownItem {
  display: string;
  /** What is stored once the item is chosen. */
  value: AuthorValue;
  documentation_id?: string;
  /** Of an item that the author can delete from here. */
  delete_fn?(): void;
}

/** What a dropdown of the editor offers. */
export interface Choices {
  contains(value: AuthorValue): boolean;
  get_display(value: AuthorValue): string | null | undefined;
}

/** What is wrong with an expression, and the caption of the button that mends it. */
export interface IssueMessage {
  message: string;
  button_caption: string;
}

/** One row of the editor's property panel: how it offers a property, or a button beside them. */
export interface EditorField {
  /** The property that the row writes. Labels are called "information". */
  name: string;
  caption?: string;
  long_caption?: string;
  editor?: EditorKind;
  /** When the row shows. */
  condition?: Condition;
  optional?: boolean;
  default?: AuthorValue;
  in_style?: boolean;
  /** Of a dropdown. */
  set?: Choices | readonly DropdownItem[];
  /** With it the set only says what is selected. */
  no_write_child?: boolean;
  /** The id of the data type that an expression must yield. */
  ktype?: string;
  pretty?: {
    /** Of the panel. */
    section?: string;
    /** False shows the caption whole. */
    short_caption?: boolean;
    no_caption?: boolean;
    width?: string;
  };
  /** Where the property is explained. */
  documentation?: string;
  /** Of a text: a single line, without formats. */
  no_enter?: boolean;
  no_rich_text_editing?: boolean;
  label_text?: string;
  button_caption?: string;
  /** On a press of the label or the button. */
  click_cb?(): void;
  /** Instead of a stored property, the row's new value goes here. */
  change_cb?(value: AuthorValue): void;
  /** Told of each new value, which is stored all the same. */
  on_change?(value: AuthorValue): void;
  disabled?: boolean;
  /** Of a number. */
  only_integers?: boolean;
  can_be_transitioned?: boolean;
  /** Of a list of records: whether each is laid out as a row. */
  has_rows?: boolean;
  /** Of a list of records: the panel stays where it is when one is added. */
  do_not_scroll_to_down?: boolean;
  /** Of a list of records: the rows of one. */
  sub_properties?(entry?: AuthorValue, node?: AuthorValue): EditorField[];
  /** The editor reports to its analytics what is chosen. */
  segment_event?: boolean;
  ignore_issue_checker?: boolean;
  subcaption?: string;
  /** Shown while the property is empty: a text, or an expression. */
  placeholder?: AuthorValue;
  placeholder_is_expression?: boolean;
  /** An expression may stand in place of a fixed value. */
  dynamic?: boolean;
  /** Of a list of records that are edited one by one. */
  records?: {
    /** The key that tells them apart. */
    id_key: string;
    create_caption: string;
    edit_caption: string;
    confirm_caption: string;
    /** What the list shows of a record. */
    show(record: AuthorValue): { title: string; subtitle: string; context: string };
    is_complete(record: AuthorValue): boolean;
    /** What else is emptied when the author changes the key. */
    clears(key: string, value: AuthorValue): string[];
  };
  /** Compares an expression with what its surroundings declare. */
  value_setter?: {
    generate_message(property: Expression): IssueMessage | undefined;
    /** Does what the message's button promises. */
    property_modifier(property: Expression): unknown;
    no_need_to_show_message(): boolean;
  };
}

/** What a property holds, for the redesigned property editor. */
export interface FieldMetadata {
  caption: string;
  /** The id of the value's data type. */
  ktype_id?: string | (() => string);
  /** Whether the property applies now. Gets the element; of a record's key, the record. */
  condition?(given: AuthorValue): boolean;
  /** Whether the stored value is acceptable. Gets the element; of an action's field, the value. */
  validate?(given: AuthorValue): boolean;
  optional?: boolean;
  /** Of a list of records: what each key of one holds. */
  child_properties?: FieldsMetadata;
  can_be_transitioned?: boolean;
}

/** By property name. */
export type FieldsMetadata = Record<string, FieldMetadata>;
