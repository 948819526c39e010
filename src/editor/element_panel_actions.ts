/*
 * Makes the rows that act on an element as a whole: delete, select parent or child, reveal, lock
 * and replace. Each row is an EditorField whose callback acts through editor_lib and reports the
 * use to analytics. Conditions are functions, asked when the row is evaluated, while captions,
 * widths and the lock's default are fixed when the row is built.
 */
import { track } from '@/client/analytics';
import { EditorType } from '@/constants/editor_types';
import { deleteCells } from '@/core/core_elements/shared/table_axes';
import { PSEUDO_TABLE_ELEMENTS } from '@/core/core_elements/shared/table_types';
import type { EditorField } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { type EditedElement, editor_globals, editor_lib } from './host';

/* The rows at the head of an element's panel: what is done to the element as a whole. */

/** While the author looks at the page in a window of another width, elements stay where they are. */
function in_responsive_editing(): boolean {
  // The newer editor doesn't count as responsive editing, whatever its design tab says.
  if (editor_globals().is_torlet) return false;
  const { design_tab } = editor_lib();
  return (
    design_tab.get_responsive_version() > 0 &&
    design_tab.is_active() &&
    design_tab.responsive_mode_box?.() === 'responsive'
  );
}

const never_replaced = ['Table', ...PSEUDO_TABLE_ELEMENTS, 'VerticalList', 'HorizontalList'];

/**
 * A replaceable element passes all three tests, so a table, its parts and the two lists keep their
 * type even outside responsive editing.
 */
const is_replaceable = (element: GenericElement): boolean =>
  !in_responsive_editing() && !element.is_pseudo() && !never_replaced.includes(element.type());

const report = (event: string) => track(event, { app: editor_lib().appname() });

const pretty = { section: 'ElementMetaActions' };

export const delete_element_property = (element: EditedElement): EditorField => ({
  name: 'delete_element',
  editor: EditorType.Button,
  optional: true,
  button_caption: element.type() === 'Table' ? 'Delete table' : 'Delete',
  // The width below is worked out with the same test that shows the Replace row, so Delete is
  // small when the element could be replaced as the row was built.
  condition: () => !in_responsive_editing() && !element.cant_delete(),
  pretty: { ...pretty, no_caption: true, width: is_replaceable(element) ? 'small' : '' },
  click_cb() {
    delete_element(element);
    report('PE Delete Element clicked');
  },
});

/**
 * A column's cells are stored in the table's rows, not in the column, so deleting the column
 * leaves them behind and deleteCells has to remove them by the column's id. In that case the
 * selection is kept; after any other deletion it is cleared.
 */
function delete_element(element: EditedElement): void {
  const is_column = element.type() === 'TableMainAxis';
  // Once it is deleted, nothing leads from the column to its table.
  const [id, table] = [element.id(), element.parent()];
  element.delete({ user_action: 'Delete Element Button' });
  element.commit();
  if (is_column) deleteCells(table, id);
  else editor_lib().design_tab.clear_selection();
}

/**
 * The parentheses around get_set matter: it returns a class, and new has to apply to that class,
 * not to get_set.
 */
export const select_parent_property = (element: GenericElement): EditorField => ({
  name: 'select_parent',
  caption: 'Select parent/child',
  editor: EditorType.Dropdown,
  optional: true,
  set: new (editor_lib().sets.get_set('ParentElements'))(element),
  no_write_child: true,
  pretty,
  change_cb(element_id: string) {
    editor_lib().design_tab.select_to_edit(element_id);
    report('PE Parent selected');
  },
});

export const reveal_in_tree_property = (element: GenericElement): EditorField => ({
  name: 'reveal_in_tree',
  editor: EditorType.Button,
  optional: true,
  button_caption: 'Reveal in the Elements tree',
  pretty: { ...pretty, no_caption: true },
  click_cb() {
    report('PE Reveal in Elements Tree clicked');
    // The tree exists only once the author has opened it; until then the click is reported but
    // selects nothing.
    editor_lib().design_tab.elements_tree?.select(element.id() ?? '', 'elements_tree');
  },
});

export const lock_in_editor_property = (element: GenericElement): EditorField => {
  // An element without an id gets an empty string, which serves both the lookup of the lock and
  // the later change.
  const id = element.id() ?? '';
  return {
    name: 'lock_in_editor',
    caption: 'Lock this element (not draggable in editor)',
    editor: EditorType.CheckBox,
    optional: true,
    default: !!editor_lib().design_canvas.locked_elements[id],
    ignore_issue_checker: true,
    condition: () => !in_responsive_editing(),
    pretty,
    change_cb(is_locked: boolean) {
      // Locking goes through the canvas that is current at the time of the change, not the one
      // from when the row was built.
      editor_lib().design_tab.current_editor_canvas()?.set_locked(id, is_locked);
      report('PE Lock in Editor clicked');
    },
  };
};

export const replace_element_property = (element: GenericElement): EditorField => ({
  name: 'switch_element',
  editor: EditorType.Button,
  optional: true,
  button_caption: 'Replace',
  condition: () => is_replaceable(element),
  pretty: { ...pretty, no_caption: true, width: 'small' },
  click_cb() {
    editor_lib().design_tab.show_replace_type_panel(element);
    report('PE Replace Element clicked');
  },
});
