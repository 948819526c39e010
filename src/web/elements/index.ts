/*
 * Maps the name of each element type to a function that gives its web half. Most entries join a
 * set of hooks with the component that draws the type; others hand over a half as it stands. Types
 * that come in families, such as inputs, tables and phone previews, are taken by name from one
 * shared record through a small helper. As every entry is a function, the halves are put together
 * only when asked for.
 */
import type { OfTypes } from '@/core/core_elements';
import alert from '@/core/core_elements/components/AlertComponent';
import button from '@/core/core_elements/components/ButtonComponent';
import custom_definition from '@/core/core_elements/components/CustomDefinitionComponent';
import floating_group from '@/core/core_elements/components/FloatingGroupComponent';
import group from '@/core/core_elements/components/GroupComponent';
import group_focus from '@/core/core_elements/components/GroupFocusComponent';
import html from '@/core/core_elements/components/HTMLComponent';
import icon from '@/core/core_elements/components/IconComponent';
import image from '@/core/core_elements/components/ImageComponent';
import link from '@/core/core_elements/components/LinkComponent';
import page from '@/core/core_elements/components/PageComponent';
import popup from '@/core/core_elements/components/PopupComponent';
import shape from '@/core/core_elements/components/ShapeComponent';
import text from '@/core/core_elements/components/TextComponent';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { on_demand } from '@/u/shared/on_demand';
import { alert_hooks } from './alert';
import { button_hooks } from './button';
import { custom_definition_hooks } from './custom_definition';
import { floating_group_hooks } from './floating_group';
import { google_map_hooks } from './google_map';
import { container_hooks, group_hooks } from './group';
import { focus_workflow_hooks, group_focus_hooks } from './group_focus';
import { group_item } from './group_item';
import { html_hooks } from './html';
import { icon_hooks } from './icon';
import { image_hooks } from './image';
import { input_halves } from './inputs';
import { link_hooks } from './link';
import { page_hooks } from './page';
import { phone_previews } from './phone_previews';
import { popup_hooks } from './popups';
import { powered_by_kestro_hooks } from './powered_by_kestro';
import { repeating_group } from './repeating_group';
import { shape_hooks } from './shape';
import { table_types } from './table';
import { text_hooks } from './text_hooks';
import { video } from './video';

/**
 * Its keys limit the names that the helper below accepts, so a misspelt type fails to compile. For
 * 'Table' the helper gives an entry Table whose function reads table_types.Table, and reads it
 * only when called.
 */
type Halves = OfTypes<WebHalf>;

/** Those of types that come together, with the page only where it shows one of them. */
const found_in = (halves: () => Halves, ...types: (keyof Halves)[]) =>
  Object.fromEntries(types.map((type) => [type, () => halves()[type]]));

/** What web pages add to the element types, by their names. */
export const web_halves = on_demand<WebHalf | undefined>({
  // The component comes after the spread, so it wins over one that the hooks might bring. The
  // spread also makes a new object, which leaves the hooks themselves unchanged where several
  // types share them.
  Page: () => ({ ...page_hooks, solid_component: page }),
  Group: () => ({ ...group_hooks, solid_component: group }),
  // This half names its component itself, so nothing is added here.
  GroupItem: () => group_item,
  RepeatingGroup: () => repeating_group,
  Text: () => ({ ...text_hooks, solid_component: text }),
  Button: () => ({ ...button_hooks, solid_component: button }),
  Icon: () => ({ ...icon_hooks, solid_component: icon }),
  FloatingGroup: () => ({ ...floating_group_hooks, solid_component: floating_group }),
  // These hooks already hold the container and workflow hooks, and add the placing below a
  // reference, the showing and hiding, and the closing on a click elsewhere.
  GroupFocus: () => ({ ...group_focus_hooks, solid_component: group_focus }),
  Popup: () => ({ ...popup_hooks, solid_component: popup }),
  Alert: () => ({ ...alert_hooks, solid_component: alert }),
  PoweredByKestro: () => powered_by_kestro_hooks,
  // Shares only the container and the workflow hooks with GroupFocus. It gets no component here
  // and none of the code that follows a reference, so a change to follow_reference does not reach
  // it through this entry.
  GroupWithFocus: () => ({ ...container_hooks, ...focus_workflow_hooks }),
  'Custom Element': () => ({ ...custom_definition_hooks, solid_component: custom_definition }),
  Video: () => video,
  GoogleMap: () => google_map_hooks,
  Link: () => ({ ...link_hooks, solid_component: link }),
  Image: () => ({ ...image_hooks, solid_component: image }),
  HTML: () => ({ ...html_hooks, solid_component: html }),
  Shape: () => ({ ...shape_hooks, solid_component: shape }),
  ...found_in(
    () => input_halves,
    ...(['Input', 'MultiLineInput', 'Checkbox', 'RadioButtons', 'Dropdown'] as const),
    ...(['AutocompleteDropdown', 'DateInput', 'SliderInput', 'FileInput', 'PictureInput'] as const),
  ),
  ...found_in(() => table_types, 'Table', 'TableMainAxis', 'TableCrossAxis', 'TableCell'),
  ...found_in(
    () => phone_previews,
    ...(['AppBar', 'AppBarButton', 'TabBar', 'TabItem', 'Sheet', 'WebView'] as const),
    ...(['VerticalList', 'SectionList', 'HorizontalList', 'SectionHeader'] as const),
    ...(['VerticalListItem', 'HorizontalListItem', 'SwipeAction'] as const),
    ...(['ShortList', 'ShortListItem', 'SelectableList', 'SelectableListItem'] as const),
  ),
} satisfies OfTypes<() => WebHalf | undefined>);
