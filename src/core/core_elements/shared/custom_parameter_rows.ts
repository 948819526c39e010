/*
 * Describes parameters to the editor from both sides: the rows in which an owner declares them,
 * with matching metadata, and the fields in which somebody later gives their values. A parameter
 * is an expression whose static properties are read by name, and most decisions turn on whether
 * its `editor_type` is the dynamic one, which takes its control from `ktype_id`, or names a
 * control itself. The conditions in `applies` serve the rows and the metadata alike, so a change
 * there reaches both. `actionParametersField` reuses `parameterToField` for the values that an
 * action hands to a view.
 */
import { EditorType } from '@/constants/editor_types';
import { displayableInListKtypes } from '@/editor/dropdown_sets';
import { editor_lib } from '@/editor/host';
import type { Condition, EditorField, EditorKind, FieldsMetadata } from '@/lang/contracts/fields';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Expression } from '@/lang/expressions/Expression';
import type { TextExpression } from '@/lang/expressions/TextExpression';
import { isListableKtype } from '@/lang/ktype_predicates';
import * as ktypes from '@/lang/ktypes';
import { FirstLetterCapitalize } from '@/u/shared/k_string';
import { declared_parameters, ktype_id_of, shown_default } from './custom_parameters';

/* How the editor's panels offer what a view or a reusable element is handed. */

const { Basic, CheckBox, Color, Dropdown, DynamicFile, DynamicImage } = EditorType;
const { FlyoutObjectList, LongText, ShortText, StaticList, StaticText } = EditorType;

/** A value of any data type, which expressions may give; the others have controls of their own. */
const DYNAMIC = 'DynamicValue';
/**
 * The keys are what `editor_type` stores. The same table fills the dropdown, gives the subtitles
 * and decides which stored values are valid, so a new kind of input has to be entered here.
 */
const input_types: Record<string, string> = {
  [DYNAMIC]: 'Dynamic value',
  [Color]: 'Color picker',
  [CheckBox]: 'Checkbox',
};

type Parameter = Expression;

const read = (parameter: Parameter, name: string): AuthorValue =>
  parameter.get_static_property(name);
const is_dynamic = (parameter: Parameter) => read(parameter, 'editor_type') === DYNAMIC;
const has_type = (parameter: Parameter) => !!read(parameter, 'ktype_id');
/**
 * A parameter that has stored nothing counts as optional, in line with the default of the Optional
 * checkbox below; an explicit false is needed to require it.
 */
const is_optional = (parameter: Parameter) => read(parameter, 'optional') !== false;
const is_yes = (text: string) => text === 'yes' || text === 'true';

/**
 * Being a list is tested first because it overrides the type: one text gets a short or long text
 * editor, but a list of texts gets the basic one, as do types without an editor of their own.
 */
function getParamEditor(parameter: Parameter): EditorKind {
  if (read(parameter, 'is_list') === true) return Basic;
  const type = read(parameter, 'ktype_id');
  if (type === 'text') return read(parameter, 'long_text') ? LongText : ShortText;
  if (type === 'image') return DynamicImage;
  return type === 'file' ? DynamicFile : Basic;
}
/**
 * For a kind that isn't dynamic, the stored `editor_type` is itself the editor to use.
 */
const editor_of = (parameter: Parameter): EditorKind =>
  is_dynamic(parameter) ? getParamEditor(parameter) : read(parameter, 'editor_type');

/**
 * Without this test a parameter with no type yet would pass as text, or as boolean for a checkbox,
 * since `ktype_id_of` falls back to those.
 */
const type_of_default = (parameter: Parameter) =>
  read(parameter, 'ktype_id') ? ktype_id_of(parameter) : 'null';

/**
 * Gives the expression, not its value, so that callers can still ask whether it is static or how
 * it reads.
 */
const default_of = (parameter: Parameter): Expression | undefined => {
  const given = parameter.property('default_value');
  return given.is_empty() ? undefined : given;
};

/**
 * A fixed kind shows its name from the table, or nothing if the table lacks it. A dynamic one
 * shows its data type, list included, and says so when the type can't be found.
 */
function subtitle_of(parameter: Parameter): string {
  if (!is_dynamic(parameter)) return input_types[read(parameter, 'editor_type')] ?? '';
  const type = ktypes.get(ktype_id_of(parameter));
  return type.is_missing() ? 'Unknown Type' : (type.display() ?? '');
}

/**
 * A checkbox reads True for 'yes' or 'true' and False for other text, while a dynamic boolean
 * keeps its own wording with a capital, such as 'Yes' for 'yes'.
 */
function context_of(parameter: Parameter): string {
  const text = shown_default(parameter);
  if (text === undefined) return '(no default value)';
  if (read(parameter, 'editor_type') === CheckBox) return is_yes(text) ? 'True' : 'False';
  return read(parameter, 'ktype_id') === 'boolean' ? FirstLetterCapitalize(text) : text;
}

/** When each part of a parameter can be given. */
const applies = {
  ktype_id: is_dynamic,
  is_list: (parameter: Parameter) => is_dynamic(parameter) && has_type(parameter),
  // The kind of input isn't asked for here: in the rows, changing it clears `ktype_id`, so a
  // former 'text' doesn't linger.
  long_text: (parameter: Parameter) =>
    read(parameter, 'ktype_id') === 'text' && read(parameter, 'is_list') !== true,
  // Colors and typed dynamic values can be made optional or required. A checkbox isn't offered the
  // choice, but with nothing stored it still counts as optional below and may have a default.
  optional: (parameter: Parameter) =>
    read(parameter, 'editor_type') === Color || applies.is_list(parameter),
  // A required parameter takes no default. An optional one must first settle what it holds: a data
  // type if it is dynamic, else a kind of input.
  default_value: (parameter: Parameter) =>
    is_optional(parameter) &&
    (is_dynamic(parameter) ? has_type(parameter) : !!read(parameter, 'editor_type')),
};

/**
 * Built anew from the parameter at hand, because the editor and type of the default depend on what
 * is already chosen. The Long Text row is left out of the array when it doesn't apply, whereas the
 * other rows carry a condition to be checked later.
 */
const parts_of = (parameter: Parameter): EditorField[] => [
  { name: 'param_name', caption: 'Label', editor: StaticText },
  {
    name: 'editor_type',
    caption: 'Input Type',
    editor: Dropdown,
    set: new (editor_lib().sets.get_set('Object'))(input_types),
  },
  {
    name: 'ktype_id',
    caption: 'Field Type',
    editor: Dropdown,
    set: displayableInListKtypes(),
    condition: applies.ktype_id,
  },
  {
    name: 'is_list',
    caption: 'Is a list/array',
    editor: CheckBox,
    default: false,
    condition: applies.is_list,
  },
  ...(applies.long_text(parameter)
    ? [{ name: 'long_text', caption: 'Long Text', editor: CheckBox }]
    : []),
  {
    name: 'optional',
    caption: 'Optional',
    editor: CheckBox,
    default: true,
    condition: applies.optional,
  },
  {
    name: 'default_value',
    caption: 'Default Value',
    editor: editor_of(parameter),
    ktype: type_of_default(parameter),
    optional: true,
    dynamic: true,
    condition: applies.default_value,
  },
];

/**
 * The caller's condition governs the whole list of parameters; those of the single parts come from
 * `applies`.
 */
export const customParametersFieldDefinition = ({
  condition,
}: {
  condition?: Condition;
} = {}): EditorField => ({
  name: 'parameters',
  editor: FlyoutObjectList,
  has_rows: true,
  condition,
  pretty: { section: 'GroupType' },
  records: {
    id_key: 'param_id',
    create_caption: 'Add new property',
    edit_caption: 'Edit property',
    confirm_caption: 'Save',
    show: (parameter: Parameter) => ({
      title: read(parameter, 'param_name') ?? '',
      subtitle: subtitle_of(parameter),
      context: context_of(parameter),
    }),
    // A dynamic parameter needs a data type besides its label and kind; a color or checkbox is
    // complete with those two.
    is_complete: (parameter: Parameter) =>
      !!read(parameter, 'param_name') &&
      !!read(parameter, 'editor_type') &&
      (!is_dynamic(parameter) || has_type(parameter)),
    // A new kind of input invalidates both the type and the default, which were given for the
    // former one. Switching Optional off drops the default, which a required parameter can't have;
    // switching it on clears nothing.
    clears(key, value) {
      if (key === 'editor_type') return ['default_value', 'ktype_id'];
      return key === 'optional' && !value ? ['default_value'] : [];
    },
  },
  sub_properties: parts_of,
});

export const customParametersFieldMetadata = ({
  condition,
}: {
  condition?: (element: GenericElement) => boolean;
} = {}): FieldsMetadata => ({
  parameters: {
    caption: 'Parameters',
    condition,
    child_properties: {
      param_name: { caption: 'Label', ktype_id: 'text' },
      editor_type: {
        caption: 'Input Type',
        ktype_id: 'text',
        // Looks at own keys alone, so an inherited name such as 'toString' isn't taken for a kind
        // of input.
        validate: (parameter) => Object.hasOwn(input_types, read(parameter, 'editor_type')),
      },
      ktype_id: {
        caption: 'Field Type',
        ktype_id: 'text',
        condition: applies.ktype_id,
        validate: (parameter) => isListableKtype(read(parameter, 'ktype_id')),
      },
      is_list: { caption: 'Is a list/array', ktype_id: 'boolean', condition: applies.is_list },
      long_text: { caption: 'Long Text', ktype_id: 'boolean', condition: applies.long_text },
      optional: { caption: 'Optional', ktype_id: 'boolean', condition: applies.optional },
      default_value: { caption: 'Default Value', optional: true, condition: applies.default_value },
    },
  },
});

/**
 * More specific than the subtitle in the rows: a boolean is spelled out as its two answers and
 * long text is told from short. A dynamic parameter without a type gives 'null'.
 */
function subcaption_of(parameter: Parameter): string {
  const type = read(parameter, 'ktype_id');
  if (!is_dynamic(parameter)) return subtitle_of(parameter);
  if (type === 'boolean') return 'Yes / No';
  if (type === 'text' && read(parameter, 'long_text')) return 'Long Text';
  return type ? subtitle_of(parameter) : 'null';
}

/**
 * Shows what applies if nothing is given, in the form the control can draw: the static value for a
 * checkbox, readable text for a color or, if that is empty, its static value. Without a default
 * there is no placeholder.
 */
function placeholder_of(parameter: Parameter): AuthorValue {
  const given = default_of(parameter);
  if (!given) return undefined;
  const kind = read(parameter, 'editor_type');
  if (kind === CheckBox) return given.get_static();
  if (kind === Color) return given.get_tree_display() || given.get_static();
  // Expressions without `entries` yield an empty array here. A picture counts when it is the sole
  // entry, and is then passed raw; an image default made of several parts falls back to readable
  // text.
  const entries = (given as Partial<TextExpression>).entries?.().to_array() ?? [];
  const is_picture = read(parameter, 'ktype_id') === 'image' && entries.length === 1;
  return is_picture ? entries[0]?.raw() : given.get_tree_display();
}

/** How somebody who opens the view, or places the reusable element, gives the parameter. */
export function parameterToField(parameter: Parameter): EditorField {
  // The data type goes along just for the basic editor; the other editors already imply what they
  // take.
  const editor = editor_of(parameter);
  const given = default_of(parameter);
  return {
    name: read(parameter, 'param_id'),
    caption: read(parameter, 'param_name'),
    subcaption: subcaption_of(parameter),
    editor,
    ...(editor === Basic && { ktype: ktype_id_of(parameter) }),
    optional: is_optional(parameter),
    placeholder: placeholder_of(parameter),
    dynamic: editor === Color,
    placeholder_is_expression: !!given && !given.is_static(),
  };
}

/** Of an action that opens a view: what it hands over. */
export const actionParametersField = (
  get_view: () => GenericElement | null | undefined,
): EditorField => ({
  name: 'param_values',
  editor: StaticList,
  has_rows: true,
  // With an entry, this gives the one field whose parameter has the entry's id; without an entry
  // or id, a field for each declared parameter. The name `param_id` from `parameterToField` is
  // replaced by `param_value`, where the entry keeps its value. No view, or an id the view doesn't
  // declare, gives an empty array.
  sub_properties(entry: Parameter | undefined) {
    const view = get_view();
    const parameters = view ? declared_parameters(view) : [];
    const id = entry && read(entry, 'param_id');
    return parameters
      .filter((parameter) => !id || read(parameter, 'param_id') === id)
      .map((parameter) => ({ ...parameterToField(parameter), name: 'param_value' }));
  },
});
