/*
 * Supplies the editor rows, and the metadata that goes with them, for fields that several element
 * types have in common. A type gets the shared version of a field when its definition names that
 * field and its own rows or metadata do not cover it. Both exported functions pick fields through
 * `needed` from the one table `shared`, then merge what the entries return. The content entry is
 * the intricate one: it starts from the general container fields and adapts them for elements that
 * show a list or take static choices.
 */
import { EditorType } from '@/constants/editor_types';
import {
  add_parameters_to_link,
  container_fields,
  get_binding_properties,
  get_disabled_property,
  get_generate_message_list_elements,
  get_mandatory_property,
  get_max_file_size_property,
  group_element_fields,
  no_need_to_show_message_container_elements,
  set_group_type_list_elements,
} from '@/core/shared_fields';
import * as metadata from '@/core/shared_fields_metadata';
import { DropdownContents } from '@/editor/dropdown_contents';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { EditorField, FieldMetadata, FieldsMetadata } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { kestro_null, list_type } from '@/lang/ktype_ids';
import { isListableKtype } from '@/lang/ktype_predicates';
import { own } from '@/u/shared/k_object';
import { masks } from '../shared/input_masks';
import { input_content_options } from '../shared/inputs/content_formats';

/* The rows that types have in common: a type has those for whose fields it has a place. */

interface SharedRows {
  rows(element: GenericElement): EditorField[];
  /**
   * An entry may leave this out. `shared_metadata` then passes undefined to `Object.assign`, which
   * skips it.
   */
  metadata?(element: GenericElement): FieldsMetadata;
}

/** A table does, too, though nobody can ask it for the state. */
const shows_list = (element: GenericElement) =>
  element.type() === 'Table' || element.get_states().includes('list_data');

/** Where the type of content is stored. A list to choose from has that of its choices. */
const declaring = ({ E }: GenericElement) => (E.is_input ? 'dynamic_type' : 'group_type');

/** What a list shows are many of its type of content, unless its author has typed them. */
function type_of_data(element: GenericElement): string {
  const declared: string | null = element.get_static_property(declaring(element));
  // Checked before `list_type`, so that an undeclared type stays `kestro_null` and never becomes a
  // list of nothing.
  if (!declared) return kestro_null;
  return shows_list(element) ? list_type(declared) : declared;
}
/**
 * Only the exact value 'static' hides the rows, so an element without `choices_style` keeps them.
 */
const has_data = (element: GenericElement) =>
  element.get_static_property('choices_style') !== 'static';

/**
 * An element that shows no list gets the container rows untouched. For the others each row is
 * copied, so the objects from `container_fields` are not changed.
 */
function content_rows(element: GenericElement): EditorField[] {
  const rows = container_fields(element);
  if (!shows_list(element)) return rows;
  const type = declaring(element);
  const subject = `${element.get_name()}'s content type`;
  // Keyed by the name of the row to adapt. The `group_type` row is renamed to 'dynamic_type' for
  // an input, since that is the property `type_of_data` reads back.
  const of_list: Record<string, Partial<EditorField>> = {
    group_type: { name: type },
    data_source: {
      ktype: type_of_data(element),
      value_setter: {
        generate_message: (data) =>
          get_generate_message_list_elements(element, data, type, subject, 'setting'),
        property_modifier: (data) => set_group_type_list_elements(element, data, type),
        no_need_to_show_message: () => no_need_to_show_message_container_elements(element),
      },
    },
  };
  // The spread order counts: `has_data` replaces any condition the row brought along, and the
  // overrides come last. A row that `of_list` does not name spreads undefined, which adds nothing.
  return rows.map((row) => ({ ...row, condition: has_data, ...of_list[row.name] }));
}

/**
 * Unlike the rows, this sets `has_data` for every element, with or without a list. The computed
 * key has to match the name that `content_rows` gives its row.
 */
function content_metadata(element: GenericElement): FieldsMetadata {
  const { group_type, data_source } = metadata.container_fields(element);
  const type = declaring(element);
  return {
    [type]: {
      ...(group_type as FieldMetadata),
      condition: has_data,
      validate: () => isListableKtype(element.get_static_property(type)),
    },
    data_source: {
      ...(data_source as FieldMetadata),
      condition: has_data,
      // A function, so the type follows a later change of the declared content type.
      ktype_id: () => type_of_data(element),
    },
  };
}

/** An input can only write what it holds. */
function bindable_types(element: GenericElement): string[] | null {
  const type = element.get_state_value('value').id();
  return type === kestro_null ? null : [type];
}

/** Older apps have formats that nobody chooses any more. */
const content_formats = () =>
  DropdownContents.no_sections(
    () => Object.entries(input_content_options).map(([value, display]) => ({ value, display })),
    { is_legal: (format) => !!own(masks, format) || format === 'appname_validate' },
  );

/** By a field that only they need. */
const shared: Record<string, SharedRows> = {
  group_type: { rows: content_rows, metadata: content_metadata },
  auto_binding: {
    // The rows take the list of types worked out now, while the metadata below takes the function
    // itself.
    rows: (element) => get_binding_properties(element, bindable_types(element)),
    metadata: (element) => metadata.get_binding_properties(element, bindable_types),
  },
  content_format: {
    rows: () => [
      {
        name: 'content_format',
        caption: 'Content format',
        editor: EditorType.Dropdown,
        set: content_formats(),
      },
    ],
  },
  mandatory: { rows: () => get_mandatory_property(), metadata: metadata.get_mandatory_property },
  disabled: { rows: () => get_disabled_property(), metadata: metadata.get_disabled_property },
  max_size: {
    rows: get_max_file_size_property,
    metadata: metadata.get_max_file_size_property,
  },
  add_parameters: {
    // `link_options` is declared further down. That works because it is read only when this arrow
    // runs, after the module has loaded.
    rows: (element) => add_parameters_to_link(link_options(element)),
    metadata: (element) => metadata.add_parameters_to_link(link_options(element)),
  },
  collapse_animation: { rows: group_element_fields },
};

/**
 * A type whose `field_names` has `keep_current_page_params` gets false here, any other gets true.
 */
const link_options = ({ E }: GenericElement) => ({
  dont_keep_current_page_params: !own(E.field_names, 'keep_current_page_params'),
});

/** The field names whose shared rows the type needs, since it has none of its own for them. */
const needed = ({ field_names }: ElementDefinition, has_own: (field: string) => boolean) =>
  Object.keys(shared).filter((field) => own(field_names, field) && !has_own(field));

/**
 * Rows come in the order of the keys of `shared`, not in that of the type's fields. If a type
 * names `disabled` and `group_type` but has its own `disabled` row, only the content rows are
 * returned.
 */
export function shared_rows(
  definition: ElementDefinition,
  element: GenericElement,
  of_type: readonly EditorField[],
): EditorField[] {
  const fields = needed(definition, (field) => of_type.some(({ name }) => name === field));
  return fields.flatMap((field) => shared[field]?.rows(element) ?? []);
}

export function shared_metadata(
  definition: ElementDefinition,
  element: GenericElement,
  of_type: FieldsMetadata = {},
): FieldsMetadata {
  // Looks at the type's own metadata rather than its rows, so a field can be shared in one of the
  // two functions and not in the other.
  const fields = needed(definition, (field) => Object.hasOwn(of_type, field));
  // Merges into a new object and leaves `of_type` out of the result. Where two entries give the
  // same key, the later one in `shared` wins.
  return Object.assign({}, ...fields.map((field) => shared[field]?.metadata?.(element)));
}
