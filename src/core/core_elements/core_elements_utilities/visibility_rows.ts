/*
 * Gives the editor's panel the checkbox for visibility on load, a hint for elements that start
 * hidden, and the matching metadata. Rows and metadata take their caption from one helper, so the
 * wording for mobile views and for pages stays the same in both.
 */
import { track_count } from '@/client/analytics';
import { EditorType } from '@/constants/editor_types';
import { editor_lib } from '@/editor/host';
import type { EditorField, FieldsMetadata } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';

/* How the editor's panels offer whether an element shows from the start. */

const caption = (element: GenericElement) =>
  `This element is visible on ${element.root_is_mobile() ? 'view' : 'page'} load`;

export const visibility_property = (element: GenericElement): EditorField[] => [
  {
    name: 'is_visible',
    caption: caption(element),
    long_caption: 'This element is visible',
    editor: EditorType.CheckBox,
    pretty: { section: 'Position' },
    // Switching off first asks the design tab to keep showing the element; the toggle is counted
    // in both directions.
    on_change(value) {
      const { appname, design_tab } = editor_lib();
      // Else it would vanish from under the author's hands.
      if (!value) design_tab.keep_showing(element);
      track_count('PE Visible on Page Load toggled', { app: appname(), value });
    },
  },
  {
    name: 'information',
    editor: EditorType.Label,
    label_text:
      'This element is not visible on page load, you can show it to edit it in the Element Tree.',
    // Compares strictly with false, so a value that is missing or null does not bring up the hint.
    condition: (node: GenericElement) => node.get_static_property('is_visible') === false,
    click_cb: () => editor_lib().design_tab.open_elements_tree(),
    pretty: { section: 'Position' },
  },
];

export const visibility_metadata = (element: GenericElement): FieldsMetadata => ({
  is_visible: { caption: caption(element), ktype_id: 'boolean' },
});
