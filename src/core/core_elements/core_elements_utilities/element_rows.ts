/*
 * Assembles the rows and the field metadata of an editor panel from what the type gives and what
 * elements have in common. Both element_rows and element_metadata ask the type first and hand its
 * answer to the shared helpers, then add margins and visibility. Each of these blocks depends on a
 * field in the definition, so a type without the field goes without the block. A style gets the
 * type's own part alone.
 */
import { get_element_autobind_type } from '@/core/autobind_type';
import {
  disabled_margin_top_label,
  margin_fields,
  margin_fields_metadata,
  margin_label,
} from '@/core/property_applications/margin_rows';
import * as head_rows from '@/editor/element_panel_actions';
import type { EditedElement } from '@/editor/host';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { EditorField, FieldsMetadata } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Style } from '@/lang/elements/Style';
import { is } from '@/lang/nodes';
import { own } from '@/u/shared/k_object';
import { shared_metadata, shared_rows } from './shared_rows';
import { visibility_metadata, visibility_property } from './visibility_rows';

/* What the editor's panels offer for every element, around what its own type has. */

/** By the field that allows each, in the order in which they stand at the panel's head. */
const head: [field: string, row: (element: EditedElement) => EditorField][] = [
  ['delete_element', (element) => head_rows.delete_element_property(element)],
  ['select_parent', (element) => head_rows.select_parent_property(element)],
  ['reveal_in_tree', (element) => head_rows.reveal_in_tree_property(element)],
  ['lock_in_editor', (element) => head_rows.lock_in_editor_property(element)],
  ['switch_element', (element) => head_rows.replace_element_property(element)],
];

const has = ({ field_names }: ElementDefinition, name: string) => !!own(field_names, name);

/** A style has only what its type puts into styles. */
const is_element = (node: GenericElement | Style): node is GenericElement =>
  is(node, 'GenericElement');

export function element_rows(
  definition: ElementDefinition,
  node: GenericElement | Style,
  flag?: boolean,
): EditorField[] {
  const of_type = definition._fields?.(node, flag) ?? [];
  if (!is_element(node)) return of_type;
  // The filter keeps the order of the list above. For a 'Page', edit_controls gives none of these
  // five fields, so unless the type has them itself nothing stands at the head.
  const at_head = head
    .filter(([field]) => has(definition, field))
    .map(([, row]) => row(node as EditedElement));
  // The field margin_top stands for the whole block: label, margin rows and the label for a
  // disabled top margin come together or not at all.
  const margins = has(definition, 'margin_top')
    ? [...margin_label, ...margin_fields(node), disabled_margin_top_label]
    : [];
  const visibility = has(definition, 'is_visible') ? visibility_property(node) : [];
  const shared = shared_rows(definition, node, of_type);
  return [...at_head, ...of_type, ...shared, ...margins, ...visibility];
}

/** For the editor's list of issues. What a group with a type shows, workflows may give it. */
export function check_binding(element: GenericElement, report: (message: string) => void): void {
  // Silent unless auto_binding is set and no type can be found to save into.
  if (!element.get_static_property('auto_binding') || get_element_autobind_type(element)) return;
  report(
    `${element.get_name()}: what is filled in is saved nowhere, since neither the parent element nor the page has a type of content`,
  );
}

export function element_metadata(
  definition: ElementDefinition,
  node: GenericElement | Style,
): FieldsMetadata {
  const of_type = definition._fields_metadata?.(node);
  if (!is_element(node)) return of_type ?? {};
  // Where two parts describe the same field, the later one holds, though the field keeps its
  // earlier place.
  return {
    ...of_type,
    ...shared_metadata(definition, node, of_type),
    ...(has(definition, 'margin_top') && margin_fields_metadata(node)),
    ...(has(definition, 'is_visible') && visibility_metadata(node)),
  };
}
