import type { OfTypes } from '.';

/*
 * What one element type decides for others is known before any of them is built. When a new type brings
 * events, they are added here, and fields that styles carry in `core/style_properties`: a test compares.
 */

const pressed = ['ButtonClicked', 'ElementPressed', 'OnError'];
const changed = ['InputChanged'];

export const events_by_type: OfTypes<string[]> = {
  AppBarButton: pressed,
  AutocompleteDropdown: changed,
  Button: pressed,
  Checkbox: [...changed, ...pressed],
  DateInput: changed,
  Dropdown: changed,
  FileInput: changed,
  FloatingGroup: pressed,
  Group: pressed,
  GroupFocus: pressed,
  GroupWithFocus: pressed,
  GoogleMap: ['MapMarkerClicked', 'OnError'],
  Icon: pressed,
  Image: pressed,
  SectionHeader: pressed,
  VerticalListItem: pressed,
  HorizontalListItem: pressed,
  Popup: ['ButtonClicked', 'PopupClosed', 'PopupOpened', 'ElementPressed', 'OnError'],
  ShortList: pressed,
  ShortListItem: pressed,
  SelectableList: [...changed, ...pressed],
  SelectableListItem: pressed,
  Shape: pressed,
  SwipeAction: pressed,
  Input: changed,
  MultiLineInput: changed,
  PictureInput: changed,
  RadioButtons: changed,
  SliderInput: changed,
  TableCrossAxis: ['ButtonClicked', 'OnError'],
  Text: pressed,
  WebView: pressed,
};
