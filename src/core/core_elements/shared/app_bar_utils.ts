/*
 * Finds the app bar of a view and lets the editor add, restore or remove it and give it buttons.
 * Lookups go through getAppBar, which remembers its result outside edit mode. Adding and removing
 * a bar both run inside once_loaded, together with a read of the whole view, and removal is a soft
 * delete, which is what allows addAppBar to bring the same bar back later.
 */
import { track } from '@/client/analytics';
import { PRIMARY_DEFAULT } from '@/constants/color_tokens';
import type { EditedElement } from '@/editor/host';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { element_record, only_one } from '@/lang/mobile_views/element_records';
import { once_loaded, read_whole } from '@/lang/mobile_views/once_loaded';
import { or_throw } from '@/lib';
import { FirstLetterCapitalize } from '@/u/shared/k_string';
import { is_edit_mode } from '@/u/shared/run_environment';
import { get_default_icon } from './icons';

export const APP_BAR_HEIGHT = 48;

export function getAppBar(view: GenericElement): GenericElement | undefined {
  // In the editor bars come and go, so the view is searched on every call and nothing is
  // remembered.
  if (is_edit_mode()) return find_app_bar(view);
  // The result is wrapped in an object so that "no bar" can be remembered too. A bare undefined
  // would look like a view not yet searched and repeat the search each time.
  const known = app_bars.get(view) ?? { bar: find_app_bar(view) };
  app_bars.set(view, known);
  return known.bar;
}

/**
 * Weak keys let a view be collected once nothing else holds it.
 */
const app_bars = new WeakMap<GenericElement, { bar: GenericElement | undefined }>();

const find_app_bar = (view: GenericElement): GenericElement | undefined =>
  view
    .elements()
    .to_array()
    .find((element) => element.type() === 'AppBar');

// For the editor.

type ButtonType = 'leading' | 'trailing';

const view_title = {
  type: 'TextExpression',
  entries: { 0: { type: 'PageData', properties: { name: 'Current View Title' } } },
};

/** Brings back the app bar that the view had before, if it had one. */
export const addAppBar = (view: EditedElement): void =>
  once_loaded(
    () => read_whole(view),
    () => {
      // Tested inside the callback, at the moment of adding, so a view that has a bar by then
      // doesn't get a second one.
      if (getAppBar(view)) return;
      const earlier = view.soft_deleted_elements().find((element) => element.type() === 'AppBar');
      if (earlier) earlier.restore();
      else add_new_bar(view);
    },
  );

function add_new_bar(view: EditedElement): void {
  const bar = element_record('AppBar', 'App Bar', {
    title: view_title,
    show_bottom_border: true,
    show_back_button: true,
    background_style: 'bgcolor',
  });
  // The id is passed as an argument of its own and is left out of the record.
  const { id, ...record } = only_one(view, bar);
  view.new_child_element(id, record);
}

export const removeAppBar = (view: EditedElement): void =>
  once_loaded(
    () => read_whole(view),
    () => (getAppBar(view) as EditedElement | undefined)?.soft_delete(),
  );

export function addAppBarButton(
  app_bar: EditedElement,
  type: ButtonType,
  properties: Record<string, AuthorValue> = {},
): EditedElement {
  // A new button goes after the highest order in use, whichever its type. Orders 1 and 3 give 4,
  // so gaps aren't filled; a button without an order counts as 0, and a bar without buttons gives
  // 1.
  const orders = app_bar
    .elements()
    .map((button): number => button.get_static_property('order') ?? 0);
  // The caller's properties are spread last and so replace any default here, including order.
  const button = element_record('AppBarButton', `${FirstLetterCapitalize(type)} Button`, {
    app_bar_button_type: type,
    order: Math.max(0, ...orders) + 1,
    single_width: false,
    min_width_css: '0px',
    fit_width: true,
    single_height: false,
    min_height_css: '0px',
    fit_height: true,
    vert_alignment: 'center',
    collapse_when_hidden: true,
    font_weight: '400',
    font_size: 16,
    text_align: 'center',
    line_height: 1.5,
    icon_size: 24,
    ...properties,
  });
  track('Created New Element', {
    app: or_throw().appname(),
    view_name: app_bar.root()?.name(),
    type: 'AppBarButton',
    button_type: type,
    action: `App bar ${type} button added`,
  });
  return app_bar.new_child_element(button.id, button);
}

export const addDefaultAppBarButton = (app_bar: EditedElement, type: ButtonType): EditedElement =>
  addAppBarButton(app_bar, type, {
    button_type: 'label',
    text: 'Button',
    icon: get_default_icon('inactive'),
    font_color: PRIMARY_DEFAULT,
    icon_color: PRIMARY_DEFAULT,
  });
