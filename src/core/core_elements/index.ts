import './legacy/responsive_v0/register_all';
import '@/core/property_applications';
import { add_event } from '@/core/core_events/event_element_mapping';
import { register_style_property } from '@/core/style_properties';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { on_demand } from '@/u/shared/on_demand';
import { Alert } from './alert';
import { AppBar, AppBarButton } from './app_bar';
import { AutocompleteDropdown } from './autocomplete_dropdown';
import { Button } from './button';
import { Checkbox } from './checkbox';
import { registered_elements } from './core_elements_utilities/element_registry';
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
import { events_by_type, style_fields } from './known_from_start';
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

/** Whoever first asks for a type has it built, and it takes the place of its builder. */
const builders = Object.entries(types).map(([type, get]) => [
  type,
  () => {
    const start = globalThis.performance?.now();
    make_element(type, get());
    // Shows in the platform's profilers, and in the benchmark of the start.
    globalThis.performance?.measure?.(`element type ${type}`, { start });
    return registered_elements[type];
  },
]);
on_demand(Object.fromEntries(builders), registered_elements);

/** No element that an author places, so its fields and events are nobody else's business. */
const root_of_reusable_elements = () => {
  registered_elements.CustomDefinition = transform_element('Custom Element', CustomDefinition);
  return registered_elements.CustomDefinition;
};
on_demand({ CustomDefinition: root_of_reusable_elements }, registered_elements);

for (const [type, events] of Object.entries(events_by_type)) {
  for (const event of events) add_event(event, type);
}
for (const name of style_fields) register_style_property(name);
