/*
 * Puts together the app of the element types by laying its own parts over the reading list's
 * definition. The keys of `views` and `pages` drive the navigation: each becomes a caption, a
 * target and the name under which the view or page is filed, so a new entry gets its button or
 * link by itself. Parts that `definition` doesn't name, such as the data types, stay the reading
 * list's, while pages, views, reusable elements and global elements are replaced whole. Of the
 * settings only `client_safe` is carried over, with another first view.
 */
import { definition as reading_list } from '../app/definition.ts';
import type { Definition } from '../app/ship.ts';
import { by_id, on_tap, open_view } from '../app/stored_forms.ts';
import { Alert_page } from './Alert.ts';
import { AppBar } from './AppBar.ts';
import { AutocompleteDropdown_page } from './AutocompleteDropdown.ts';
import { Button, Button_page } from './Button.ts';
import { Checkbox, Checkbox_page } from './Checkbox.ts';
import { CustomElement, note_definition } from './CustomElement.ts';
import { DateInput, DateInput_page } from './DateInput.ts';
import { Dropdown_page } from './Dropdown.ts';
import { FileInput_page } from './FileInput.ts';
import { FloatingGroup, FloatingGroup_page } from './FloatingGroup.ts';
import { GoogleMap, GoogleMap_page } from './GoogleMap.ts';
import { Group, Group_page } from './Group.ts';
import { GroupFocus_page } from './GroupFocus.ts';
import { HorizontalList } from './HorizontalList.ts';
import { HTML_page } from './HTML.ts';
import { Icon, Icon_page } from './Icon.ts';
import { Image, Image_page } from './Image.ts';
import { Input, Input_page } from './Input.ts';
import { Link_page } from './Link.ts';
import { MultiLineInput, MultiLineInput_page } from './MultiLineInput.ts';
import { PictureInput_page } from './PictureInput.ts';
import { Popup_page } from './Popup.ts';
import { RadioButtons_page } from './RadioButtons.ts';
import { RepeatingGroup_page } from './RepeatingGroup.ts';
import { SectionList } from './SectionList.ts';
import { SelectableList } from './SelectableList.ts';
import { Shape, Shape_page } from './Shape.ts';
import { Sheet, sheet_definition } from './Sheet.ts';
import { ShortList } from './ShortList.ts';
import { SliderInput_page } from './SliderInput.ts';
import { other_tab, TabBar, tab_bar } from './TabBar.ts';
import { Table_page } from './Table.ts';
import { Text, Text_page } from './Text.ts';
import { VerticalList } from './VerticalList.ts';
import { Video_page } from './Video.ts';
import { page, view } from './view.ts';
import { WebView } from './WebView.ts';

/** One for each element type that is drawn: it shows what the type can do. */
const views = {
  AppBar,
  Button,
  Checkbox,
  CustomElement,
  DateInput,
  FloatingGroup,
  GoogleMap,
  Group,
  HorizontalList,
  Icon,
  Image,
  Input,
  MultiLineInput,
  SectionList,
  SelectableList,
  Shape,
  ShortList,
  Sheet,
  TabBar,
  Text,
  VerticalList,
  WebView,
};

/**
 * Buttons and workflows are made from the same keys and meet in the id: `Button` gives the button
 * `open_Button`, and a tap on that id opens `Button`. If only one of the two used another prefix,
 * the taps would lead nowhere. In `definition` the list is filed as `Elements` ahead of the spread
 * `views`, so a type with that key would replace it.
 */
const list = view(
  'Elements',
  Object.fromEntries(
    Object.keys(views).map((type) => [
      `open_${type}`,
      {
        type: 'Button',
        properties: { text: type, single_height: true, min_height_css: '48px' },
      },
    ]),
  ),
  {
    workflows: by_id(...Object.keys(views).map((type) => on_tap(`open_${type}`, open_view(type)))),
  },
);

/** Of the types that web pages draw already. */
const pages = {
  Alert: Alert_page,
  AutocompleteDropdown: AutocompleteDropdown_page,
  Button: Button_page,
  Checkbox: Checkbox_page,
  DateInput: DateInput_page,
  Dropdown: Dropdown_page,
  FileInput: FileInput_page,
  FloatingGroup: FloatingGroup_page,
  GoogleMap: GoogleMap_page,
  Group: Group_page,
  GroupFocus: GroupFocus_page,
  HTML: HTML_page,
  Icon: Icon_page,
  Image: Image_page,
  Input: Input_page,
  Link: Link_page,
  MultiLineInput: MultiLineInput_page,
  PictureInput: PictureInput_page,
  Popup: Popup_page,
  RadioButtons: RadioButtons_page,
  RepeatingGroup: RepeatingGroup_page,
  Shape: Shape_page,
  SliderInput: SliderInput_page,
  Table: Table_page,
  Text: Text_page,
  Video: Video_page,
};

/**
 * Made from `pages` before `index` is put beside them, so it has no link to itself. `page`
 * prefixes the ids, `to_Alert` becoming `page_to_Alert`, but leaves the property `page: 'Alert'`
 * as it is, which matches the key in `definition`. The view `WebView` also refers to this page by
 * the name `index`.
 */
const index = page(
  'index',
  Object.fromEntries(
    Object.keys(pages).map((type) => [
      `to_${type}`,
      { type: 'Link', properties: { text: type, page: type, fit_height: true } },
    ]),
  ),
);

/** An app beside the reading list, with its data: the list of the element types, and their views. */
export const definition: Definition = {
  ...reading_list,
  _id: 'elements',
  settings: {
    client_safe: {
      ...reading_list.settings?.client_safe,
      initial_mobile_view: list.id,
    },
  },
  pages: { index, ...pages },
  mobile_views: { Elements: list, ...views, [other_tab.id]: other_tab },
  element_definitions: { note_definition, sheet_definition },
  global_elements: { [tab_bar.id]: tab_bar },
};

/**
 * The same id that `definition` sets as `initial_mobile_view`, so the two can't differ.
 */
export const first_view = list.id;
