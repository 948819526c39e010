/*
 * Describes the rows that the editor's panel shows for a reusable element, and the metadata that
 * validates its fields. Both exports use the same small predicates, so a field is offered and
 * described under one condition. Those on width build on each other, from the older layout down to
 * an applied maximum width. The rows are built for a given root, whose dropdown choices are read
 * at that moment, while the metadata gets its root only when a condition or validator is called.
 */
import { track } from '@/client/analytics';
import {
  APP_INTERFACE_MANAGER_INTERFACE_ADDED_TO_FOLDER,
  APP_INTERFACE_MANAGER_ADD_NEW_TYPES as INTERFACES,
} from '@/constants/analytics_events';
import { EditorType } from '@/constants/editor_types';
import { GROUP_TYPES, MOBILE_GROUP_TYPES } from '@/constants/groups';
import { displayableInListKtypes } from '@/editor/dropdown_sets';
import { type EditedElement, editor_lib } from '@/editor/host';
import type { EditorField, FieldsMetadata } from '@/lang/contracts/fields';
import type { CustomDefinition } from '@/lang/elements/CustomDefinition';
import { isListableKtype } from '@/lang/ktype_predicates';
import {
  customParametersFieldDefinition,
  customParametersFieldMetadata,
} from './shared/custom_parameter_rows';

/* What the editor's panel offers for a reusable element as a whole. */

const types = (root: CustomDefinition): Record<string, string> =>
  root.is_mobile() ? MOBILE_GROUP_TYPES : GROUP_TYPES;
/** Their names, by their ids. */
const page_folders = (root: CustomDefinition): Record<string, string> =>
  root.app().get_public_setting('page_folders') ?? {};

// The older layouts, and what only they have.
const has_older_layout = (root: CustomDefinition) => root.get_responsive_version() < 1;
/**
 * An older layout is not enough: the root must also use the responsive algorithm. The width rows
 * and the upgrade button depend on this.
 */
const stretches = (root: CustomDefinition) =>
  has_older_layout(root) && root.use_responsive_algorithm();
/**
 * A root with a fixed width, or one that reports it is not adjustable to a maximum, has no use for
 * the setting.
 */
const may_limit_width = (root: CustomDefinition) =>
  stretches(root) && !root.get_static_property('fixed_width') && !root.not_max_adjustable();
/**
 * Also checks `may_limit_width`, so a `use_max_width` left over from earlier does not bring the
 * row back. At version 0 with the algorithm on, no fixed width and the box ticked, `max_width`
 * shows; at version 1 it is hidden whatever the other settings are.
 */
const limits_width = (root: CustomDefinition) =>
  may_limit_width(root) && !!root.get_static_property('use_max_width');
/**
 * Does not ask for the responsive algorithm, so the switch is also offered to older roots that do
 * not stretch.
 */
const may_modernise = (root: CustomDefinition) =>
  has_older_layout(root) && !root.app().get_public_setting('no_legacy_responsive');

export const custom_definition_rows = (root: CustomDefinition): EditorField[] => [
  {
    name: 'element_type',
    caption: 'Type of element',
    editor: EditorType.Dropdown,
    set: new (editor_lib().sets.get_set('Object'))(types(root)),
    pretty: { section: 'GroupType' },
  },
  {
    name: 'group_type',
    caption: 'Type of content',
    editor: EditorType.Dropdown,
    optional: true,
    set: displayableInListKtypes(),
    pretty: { section: 'GroupType' },
  },
  customParametersFieldDefinition(),
  {
    name: 'delete_custom_definition',
    editor: EditorType.Button,
    optional: true,
    button_caption: 'Delete this reusable element',
    pretty: { section: 'ElementMetaActions', no_caption: true },
    // The click itself only asks. Deleting is left to the callback, which `ask` is given to run.
    click_cb: () =>
      editor_lib().ask(`Delete reusable element ${root.name()}?`, () => {
        // The cast is for the compiler alone; nothing checks at run time that the root has these
        // methods.
        const edited = root as unknown as EditedElement;
        edited.delete({ user_action: 'Delete Reusable Prompt' });
        // Has to follow the deletion, as it commits what was changed before it.
        edited.commit();
      }),
  },
  {
    name: 'new_responsive',
    caption: 'Enable new page rendering engine',
    editor: EditorType.CheckBox,
    condition: may_modernise,
    pretty: { section: 'ShortPosition' },
  },
  {
    name: 'upgrade_responsive_version',
    editor: EditorType.Button,
    optional: true,
    button_caption: 'Upgrade responsive',
    condition: stretches,
    pretty: { section: 'ShortPosition', no_caption: true },
    click_cb: () => editor_lib().upgrade_responsive(root),
  },
  {
    name: 'min_width',
    caption: 'Minimum width (% of current width)',
    editor: EditorType.StaticNumber,
    only_integers: true,
    condition: stretches,
    pretty: { section: 'Position' },
  },
  {
    name: 'use_max_width',
    caption: 'Apply a max width when the page is stretched',
    editor: EditorType.CheckBox,
    condition: may_limit_width,
    pretty: { section: 'Position' },
  },
  {
    name: 'max_width',
    caption: 'Maximum width (% of current width)',
    editor: EditorType.StaticNumber,
    only_integers: true,
    condition: limits_width,
    pretty: { section: 'Position' },
  },
  {
    name: 'page_folder',
    caption: 'Page folder',
    editor: EditorType.Dropdown,
    optional: true,
    set: new (editor_lib().sets.get_set('Object'))(page_folders(root)),
    pretty: { section: 'PageFolder' },
    // `folder` is the id of a folder, and the event wants its name. The table is read again at
    // this point, and an id that it lacks, or a cleared choice, is reported as an empty name.
    on_change: (folder) =>
      track(APP_INTERFACE_MANAGER_INTERFACE_ADDED_TO_FOLDER, {
        element: root.is_mobile() ? INTERFACES.mobileReusable : INTERFACES.webReusable,
        folder_name: page_folders(root)[folder] ?? '',
        source: 'property_editor',
      }),
  },
];

/**
 * Looks at own keys only, so a word such as 'toString', which every plain object inherits, does
 * not pass. Null and anything else that is not a string fail as well.
 */
const is_key_of = (table: Record<string, string>, key: unknown) =>
  typeof key === 'string' && Object.hasOwn(table, key);

export const custom_definition_metadata = (): FieldsMetadata => ({
  element_type: {
    caption: 'Type of element',
    ktype_id: 'text',
    // Checked against the table for the root's platform, the same one that fills the dropdown, so
    // a type known only on the other platform is invalid here.
    validate: (root) => is_key_of(types(root), root.element_type()),
  },
  group_type: {
    caption: 'Type of content',
    ktype_id: 'text',
    optional: true,
    validate: (root) => isListableKtype(root.get_static_property('group_type')),
  },
  ...customParametersFieldMetadata(),
  new_responsive: {
    caption: 'Enable new page rendering engine',
    ktype_id: 'boolean',
    condition: may_modernise,
  },
  min_width: { caption: 'Min Width', ktype_id: 'number', condition: stretches },
  use_max_width: {
    caption: 'Apply a max width',
    ktype_id: 'boolean',
    condition: may_limit_width,
  },
  max_width: { caption: 'Max Width', ktype_id: 'number', condition: limits_width },
  page_folder: {
    caption: 'Page folder',
    ktype_id: 'text',
    optional: true,
    // The stored value is the id, not the name. If the app has no `page_folders` setting the table
    // is empty and no id is valid, which also catches a folder that has since been removed.
    validate: (root) => is_key_of(page_folders(root), root.get_static_property('page_folder')),
  },
});
