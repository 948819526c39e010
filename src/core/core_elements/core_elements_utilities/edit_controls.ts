/*
 * Decides by element type which editor controls a panel may offer; the fields made here are merged
 * over a type's other fields, and element_rows shows a head row only where its field is present.
 */
import type { FieldRecord } from '@/lang/contracts/fields';
import { PSEUDO_TABLE_ELEMENTS } from '../shared/table_types';

const control = { no_states: true, only_edit_mode: true };
const tree_controls = { select_parent: control, reveal_in_tree: control, lock_in_editor: control };
const style_controls = {
  element_style: { no_states: true },
  delete_style: control,
  edit_style: control,
};

/**
 * Only switching is withheld by this list: a 'VerticalList' can still be deleted and found in the
 * tree.
 */
const never_switched = [
  'CustomDefinition',
  'CustomElement',
  'Page',
  'VerticalList',
  ...PSEUDO_TABLE_ELEMENTS,
];

/** What the editor's property panel offers beside the properties, by element type. */
export const edit_controls = (type: string): Record<string, FieldRecord> => ({
  ...(type !== 'Page' && { delete_element: control }),
  ...(!never_switched.includes(type) && { switch_element: control }),
  ...(type !== 'Page' && type !== 'CustomDefinition' && tree_controls),
  ...style_controls,
});
