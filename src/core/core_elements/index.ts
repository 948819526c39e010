/*
 * Registers a builder for each built-in element type, and a definition goes through `make_element`
 * when its builder is called. Importing this module is what fills `element_builders`, so it has to
 * be loaded before these types are looked up there. The table of types also supplies the names
 * that `OfTypes` permits: a type added to it is registered and becomes a valid key at once.
 * `CustomDefinition` stays out of that table and is registered by a route of its own.
 */
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { Alert } from './alert';
import { AppBar, AppBarButton } from './app_bar';
import { AutocompleteDropdown } from './autocomplete_dropdown';
import { Button } from './button';
import { Checkbox } from './checkbox';
import { element_builders } from './core_elements_utilities/element_registry';
import { make_element, transform_element } from './core_elements_utilities/element_transformer';
import { CustomDefinition } from './custom_definition';
import { DateInput } from './date_input';
import { Dropdown } from './dropdown';
import { FileInput } from './file_input';
import { FloatingGroup } from './floating_group';
import { GoogleMap } from './google_map';
import { Group } from './group';
import { GroupFocus } from './group_focus';
import { GroupItem } from './group_item';
import { GroupWithFocus } from './group_with_focus';
import { HTML } from './html';
import { Icon } from './icon';
import { Image } from './image';
import { Input } from './input';
import { Link } from './link';
import {
  HorizontalList,
  HorizontalListItem,
  SectionHeader,
  SectionList,
  VerticalList,
  VerticalListItem,
} from './lists';
import { MultiLineInput } from './multiline_input';
import { Page } from './page';
import { PictureInput } from './picture_input';
import { Popup } from './popup';
import { PoweredByKestro } from './powered_by_kestro';
import { RadioButtons } from './radio_buttons';
import { RepeatingGroup } from './repeating_group';
import { Shape } from './shape';
import { Sheet } from './sheet';
import { SelectableList, SelectableListItem, ShortList, ShortListItem } from './short_lists';
import { SliderInput } from './slider_input';
import { SwipeAction } from './swipe_action';
import { TabBar, TabItem } from './tab_bar';
import { Table, TableCell, TableCrossAxis, TableMainAxis } from './table';
import { Text } from './text';
import { Video } from './video';
import { WebView } from './web_view';

/** The built-in element types, in the order in which they are listed. */
const types = {
  // Each entry is a function, so the imported definition is read at the call and not while this
  // table is made. This matters where modules import one another in a circle, since a `const` that
  // is not yet initialised throws when it is read. `satisfies` checks the entries but keeps their
  // exact keys, on which `keyof typeof types` depends.
  Alert: () => Alert,
  AppBar: () => AppBar,
  AppBarButton: () => AppBarButton,
  AutocompleteDropdown: () => AutocompleteDropdown,
  Button: () => Button,
  Checkbox: () => Checkbox,
  DateInput: () => DateInput,
  Dropdown: () => Dropdown,
  FileInput: () => FileInput,
  FloatingGroup: () => FloatingGroup,
  GoogleMap: () => GoogleMap,
  GroupItem: () => GroupItem,
  Group: () => Group,
  GroupFocus: () => GroupFocus,
  GroupWithFocus: () => GroupWithFocus,
  HTML: () => HTML,
  Icon: () => Icon,
  Image: () => Image,
  Input: () => Input,
  Link: () => Link,
  VerticalList: () => VerticalList,
  SectionList: () => SectionList,
  HorizontalList: () => HorizontalList,
  SectionHeader: () => SectionHeader,
  VerticalListItem: () => VerticalListItem,
  HorizontalListItem: () => HorizontalListItem,
  MultiLineInput: () => MultiLineInput,
  Page: () => Page,
  PictureInput: () => PictureInput,
  Popup: () => Popup,
  PoweredByKestro: () => PoweredByKestro,
  RadioButtons: () => RadioButtons,
  RepeatingGroup: () => RepeatingGroup,
  ShortList: () => ShortList,
  ShortListItem: () => ShortListItem,
  SelectableList: () => SelectableList,
  SelectableListItem: () => SelectableListItem,
  Shape: () => Shape,
  Sheet: () => Sheet,
  SliderInput: () => SliderInput,
  SwipeAction: () => SwipeAction,
  TabBar: () => TabBar,
  TabItem: () => TabItem,
  Table: () => Table,
  TableMainAxis: () => TableMainAxis,
  TableCrossAxis: () => TableCrossAxis,
  TableCell: () => TableCell,
  Text: () => Text,
  Video: () => Video,
  WebView: () => WebView,
} satisfies Record<string, () => ElementDefinition>;

/** A table by type name: one that no type has is an error. */
export type OfTypes<Entry> = Readonly<
  Partial<Record<keyof typeof types | 'Custom Element', Entry>>
>;

/**
 * One function serves all the types in the table, so it has to be called with the name of the
 * type. The cast checks nothing at run time: for a name like 'Nosuch' the lookup gives undefined,
 * and calling that throws. What `make_element` returns is dropped, and the caller gets the
 * definition from the table.
 */
function build(type: string): ElementDefinition {
  const definition = types[type as keyof typeof types]();
  make_element(type, definition);
  return definition;
}
// Keys come in the order written above, so the types are registered in that order too, from
// `Alert` to `WebView`.
for (const type of Object.keys(types)) element_builders[type] = build;

/** No element that an author places, so its fields and events are nobody else's business. */
element_builders.CustomDefinition = () => transform_element('Custom Element', CustomDefinition);
