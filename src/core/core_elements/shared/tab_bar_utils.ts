/*
 * Finds the tab bar that an app names in its public setting global_tab_bar, and lets the editor
 * create that bar and add, restore or remove its items. An item belongs to a view through its
 * target_view property, which is what lookups compare with the view's id. Creating the bar, and
 * adding or removing a view's item, hands two callbacks to once_loaded: the first only reads what
 * the second needs, and the second makes the change. An item without a view is added directly.
 */
import { track } from '@/client/analytics';
import { PRIMARY_DEFAULT } from '@/constants/color_tokens';
import type { EditedApp, EditedElement, EditorLib } from '@/editor/host';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { type ElementRecord, element_record } from '@/lang/mobile_views/element_records';
import { once_loaded, read_whole } from '@/lang/mobile_views/once_loaded';
import { type LibObject, or_throw } from '@/lib';
import { get_default_icon } from './icons';

/** In pixels. */
export const DEFAULT_TAB_BAR_HEIGHT = 49;
/** In pixels. */
export const DEFAULT_TAB_ITEM_HEIGHT = 48;
export const MAX_TAB_ITEMS = 5;

/** The tab bar that all views of the app share, if it has one. */
export function getGlobalTabBar(): GenericElement | undefined {
  const app = or_throw().app();
  const bar = app.element(app.get_public_setting('global_tab_bar'));
  // The setting may name an element that doesn't exist; callers then get undefined, as for an app
  // without a bar.
  return bar?.exists() ? bar : undefined;
}

/** The item whose tab opens the view. */
export const findTabItem = (tab_bar: GenericElement, view_id: string): GenericElement | undefined =>
  tab_bar
    .elements()
    .to_array()
    .find((item) => item.get_static_property('target_view') === view_id);

export function globalBarHasTabItem(view_id: string): boolean {
  const tab_bar = getGlobalTabBar();
  return !!tab_bar && !!findTabItem(tab_bar, view_id);
}

/** The app's tab bar, if the view shows it. */
export function getPageTabBar(view: GenericElement): GenericElement | null {
  const tab_bar = getGlobalTabBar();
  // A bar without items counts as none, even for a view that has show_tab_bar set.
  if (!tab_bar?.elements().to_array().length) return null;
  const has_place = findTabItem(tab_bar, view.id() as string);
  // A view with a tab of its own gets the bar whatever its show_tab_bar says; another view needs
  // that property.
  return has_place || view.get_static_property('show_tab_bar') ? tab_bar : null;
}

// For the editor.

interface TabItemOptions {
  /**
   * Without it the item keeps the id that element_record gave its record.
   */
  id?: string;
  /**
   * Spread over the defaults of new_tab_item, so a key given here wins.
   */
  properties?: Record<string, AuthorValue>;
  /** Of the item while its tab is open. */
  selected?: Record<string, AuthorValue>;
}

const GREY = '#999999';

/**
 * Written as an expression: it starts at the item itself and sends it get_tab_item_selected.
 */
const is_selected = {
  type: 'ThisElement',
  properties: {},
  next: { type: 'Message', name: 'get_tab_item_selected' },
};

/**
 * Only builds the record; the caller puts it into a bar. The text is the view's name if the view
 * exists, otherwise the properties have to bring one.
 */
function new_tab_item(
  view_id: string | null,
  order: number,
  name: string,
  { id, properties, selected }: TabItemOptions = {},
): ElementRecord {
  const view = or_throw().app().page(view_id);
  const record = element_record('TabItem', name, {
    target_view: view_id,
    order,
    ...(view?.exists() && { text: view.name() }),
    single_width: false,
    min_width_css: '0px',
    fit_width: false,
    padding_top: 8,
    padding_bottom: 8,
    single_height: false,
    min_height_css: `${DEFAULT_TAB_ITEM_HEIGHT}px`,
    fit_height: true,
    ...properties,
  });
  // Both colors apply while the tab is open. The keys of selected come after them, so they can
  // replace these colors or add to them.
  const colors = { icon_color: PRIMARY_DEFAULT, font_color: PRIMARY_DEFAULT };
  return {
    ...record,
    id: id ?? record.id,
    states: { 0: { condition: is_selected, properties: { ...colors, ...selected } } },
  };
}

const free_name = (parent: GenericElement | null, type: string): string =>
  (or_throw() as LibObject & EditorLib).appchange.gen_name(parent, type);

const report = (type: string, action: string) =>
  track('Created New Element', { app: or_throw().appname(), type, action });

/**
 * Called for the read alone, with the result dropped: new_tab_item takes the item's text from this
 * name.
 */
const read_name = (view_id: string): void => void or_throw().app().page(view_id)?.name();

/** Gives the app a tab bar with one tab, for the view. */
export const createGlobalTabBar = (view_id: string): void =>
  once_loaded(
    () => read_name(view_id),
    () => add_tab_bar(view_id),
  );

function add_tab_bar(view_id: string): void {
  const app = or_throw().app() as EditedApp;
  // There is no bar yet to be the parent, hence null. Order 1 is also what add_item gives to the
  // first item of an empty bar.
  const item = new_tab_item(view_id, 1, free_name(null, 'TabItem'));
  const { type, ...record } = element_record(
    'TabBar',
    'Tab Bar',
    {
      single_height: false,
      min_height_css: '0px',
      fit_height: true,
      single_width: false,
      min_width_css: '0px',
      fit_width: false,
      four_border_style: true,
      border_style_top: 'solid',
      border_width_top: 1,
      border_color_top: '#D8D8D8',
    },
    item,
  );
  // getGlobalTabBar looks the bar up through this setting, so without it the new bar would not be
  // found.
  app.set_setting(true, 'global_tab_bar', app.new_global_element(type, record));
  report('TabBar', 'Tab bar added');
}

function add_item(
  tab_bar: EditedElement,
  view_id: string | null,
  options?: TabItemOptions,
): EditedElement {
  // Items without an order count as 0 and gaps stay open: after orders 1 and 4 the new item gets
  // 5. The 0 in Math.max makes an empty bar start at 1 instead of -Infinity.
  const orders = tab_bar.elements().map((item): number => item.get_static_property('order') ?? 0);
  const name = free_name(tab_bar, 'TabItem');
  const item = new_tab_item(view_id, Math.max(0, ...orders) + 1, name, options);
  report('TabItem', 'Tab item added');
  return tab_bar.new_child_element(item.id, item);
}

/** Without options, the view's earlier item comes back as it was. */
export const addTabItem = (
  tab_bar: EditedElement,
  view_id: string,
  options?: TabItemOptions,
): void =>
  once_loaded(
    () => {
      read_name(view_id);
      read_whole(tab_bar);
    },
    () => {
      const earlier = tab_bar
        .soft_deleted_elements()
        .find((item) => item.get_static_property('target_view') === view_id);
      if (earlier && !options) {
        earlier.restore();
        return;
      }
      // With options a new item takes the place of the soft-deleted one, which a later call
      // without options could otherwise find and restore.
      earlier?.delete();
      add_item(tab_bar, view_id, options);
    },
  );

/** Adds an item that has yet to be given a view. */
export function addDefaultTabItem(tab_bar: EditedElement): EditedElement {
  // Grey holds while the tab is closed. The open tab still gets PRIMARY_DEFAULT, since selected
  // names only an icon here.
  return add_item(tab_bar, null, {
    properties: {
      text: free_name(tab_bar, 'TabItem'),
      icon: get_default_icon('inactive'),
      icon_color: GREY,
      font_color: GREY,
    },
    selected: { icon: get_default_icon('active') },
  });
}

/** A view that is deleted has no tab any more. */
export const deleteTabItem = (view_id: string): void =>
  once_loaded(
    () => {
      const tab_bar = getGlobalTabBar() as EditedElement | undefined;
      if (tab_bar) read_whole(tab_bar);
    },
    () => {
      // Looked up anew, because the first callback hands nothing on. Without a bar or a matching
      // item nothing happens.
      const tab_bar = getGlobalTabBar();
      const item = tab_bar && findTabItem(tab_bar, view_id);
      (item as EditedElement | undefined)?.delete();
    },
  );

/**
 * Only soft-deletes, unlike deleteTabItem, so that addTabItem can bring the item back with the
 * properties it had.
 */
export const removeTabItem = (tab_bar: EditedElement, view_id: string): void =>
  once_loaded(
    () => read_whole(tab_bar),
    () => (findTabItem(tab_bar, view_id) as EditedElement | undefined)?.soft_delete(),
  );
