/*
 * Builds the rows that the editor shows for a mobile view, and the edits behind its checkboxes.
 * The boxes for the app bar and the tab take their state from the elements that exist, and ticking
 * them adds or removes elements through `change`, which loads what it needs, acts and commits.
 */
import { EditorType } from '@/constants/editor_types';
import type { EditedApp, EditedElement } from '@/editor/host';
import type { EditorField, FieldsMetadata } from '@/lang/contracts/fields';
import { once_loaded, read_whole } from '@/lang/mobile_views/once_loaded';
import { view_type_field, view_type_field_metadata } from '@/lang/mobile_views/view_type';
import { addAppBar, getAppBar, removeAppBar } from './shared/app_bar_utils';
import {
  customParametersFieldDefinition,
  customParametersFieldMetadata,
} from './shared/custom_parameter_rows';
import {
  addTabItem,
  createGlobalTabBar,
  getGlobalTabBar,
  globalBarHasTabItem,
  MAX_TAB_ITEMS,
  removeTabItem,
} from './shared/tab_bar_utils';

/* What the editor's panel offers for a mobile view as a whole. */

const captions = {
  show_app_bar: 'Show the app bar',
  include_as_tab_item: 'Has a tab in the tab bar',
  show_tab_bar: 'Show the tab bar',
};

/** One step of the author, made of all that is done to the element. */
const change = (element: EditedElement, act: () => void) =>
  once_loaded(
    () => read_whole(element),
    () => {
      // Acting before the commit puts the whole edit, however many elements it touches, into one
      // commit.
      act();
      (element.app() as EditedApp).commit();
    },
  );

function give_tab(view: EditedElement, is_wanted: boolean): void {
  const id = view.id() as string;
  const tab_bar = getGlobalTabBar() as EditedElement | undefined;
  // The element to load is the tab bar when there is one, since that is what changes; without one,
  // the view stands in and a bar is created from its id.
  change(tab_bar ?? view, () => {
    if (!tab_bar) createGlobalTabBar(id);
    else if (is_wanted) addTabItem(tab_bar, id);
    else removeTabItem(tab_bar, id);
  });
}

function tab_row(view: EditedElement): EditorField {
  const has_tab = globalBarHasTabItem(view.id() as string);
  // No tab bar counts as zero tabs. At the limit, a view without a tab has its box disabled, while
  // one that has a tab can still give it up.
  const tabs = getGlobalTabBar()?.elements().to_array().length ?? 0;
  return {
    name: 'include_as_tab_item',
    caption: captions.include_as_tab_item,
    editor: EditorType.CheckBox,
    default: has_tab,
    disabled: !has_tab && tabs >= MAX_TAB_ITEMS,
    change_cb: (is_wanted) => give_tab(view, is_wanted),
  };
}

export const view_rows = (view: EditedElement): EditorField[] => [
  view_type_field(view),
  {
    name: 'show_app_bar',
    caption: captions.show_app_bar,
    editor: EditorType.CheckBox,
    default: !!getAppBar(view),
    change_cb: (is_wanted) =>
      change(view, () => (is_wanted ? addAppBar(view) : removeAppBar(view))),
  },
  tab_row(view),
  { name: 'show_tab_bar', caption: captions.show_tab_bar, editor: EditorType.CheckBox },
  customParametersFieldDefinition(),
];

/**
 * The simple entries are made from `captions`, each as a boolean. A new caption therefore adds
 * metadata but no row; the row has to be added to `view_rows`.
 */
export const view_metadata = (): FieldsMetadata => ({
  ...view_type_field_metadata(),
  ...Object.fromEntries(
    Object.entries(captions).map(([name, caption]) => [name, { caption, ktype_id: 'boolean' }]),
  ),
  ...customParametersFieldMetadata(),
});
