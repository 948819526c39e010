/*
 * Ties the type name of an element to the component that draws it on a phone. A table holds a
 * function for each type, and `registerElements` passes name and function on to the registry,
 * which can call the function later with the element to be drawn. Elements have no component here
 * until `registerElements` has run.
 */
import type { OfTypes } from '@/core/core_elements';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { AppBarElement } from './elements/AppBar';
import { AppBarButtonElement } from './elements/AppBarButton';
import { ButtonElement } from './elements/Button';
import { CheckboxElement } from './elements/Checkbox';
import { component_of_reusable } from './elements/CustomElement';
import { DateInputElement } from './elements/DateInput';
import { FloatingGroupElement } from './elements/FloatingGroup';
import { GoogleMapElement } from './elements/GoogleMap';
import { GroupElement } from './elements/Group';
import { GroupItemElement } from './elements/GroupItem';
import { HorizontalListElement } from './elements/HorizontalList';
import { IconElement } from './elements/Icon';
import { ImageElement } from './elements/Image';
import { InputElement } from './elements/Input';
import { MultiLineInputElement } from './elements/MultiLineInput';
import { PageElement } from './elements/Page';
import { PluginElement } from './elements/PluginElement';
import { SectionListElement } from './elements/SectionList';
import { SelectableListElement } from './elements/SelectableList';
import { ShapeElement } from './elements/Shape';
import { SheetPlace } from './elements/SheetPlace';
import { ShortListElement } from './elements/ShortList';
import { SwipeActionElement } from './elements/SwipeAction';
import { TabBarElement } from './elements/TabBar';
import { TabItemElement } from './elements/TabItem';
import { TextElement } from './elements/Text';
import { VerticalListElement } from './elements/VerticalList';
import { WebViewElement } from './elements/WebView';
import { type NativeComponent, offerNativeComponent } from './nativeComponentRegistry';

/**
 * Takes the element because a type alone doesn't always settle the component. Most entries ignore
 * it.
 */
type Load = (element: GenericElement) => NativeComponent;

/** Functions, so that a component's module is loaded when the first element of its type is drawn. */
const components: OfTypes<Load> & Record<'CustomElement' | 'PluginElement', Load> = {
  // The component is named inside the function and not stored in the table directly, which would
  // read it while the table is being built.
  AppBar: () => AppBarElement,
  AppBarButton: () => AppBarButtonElement,
  Button: () => ButtonElement,
  Checkbox: () => CheckboxElement,
  DateInput: () => DateInputElement,
  // The one entry that looks at its element: two elements of this type may need different
  // components.
  CustomElement: (element) => component_of_reusable(element),
  FloatingGroup: () => FloatingGroupElement,
  GoogleMap: () => GoogleMapElement,
  Group: () => GroupElement,
  GroupItem: () => GroupItemElement,
  HorizontalList: () => HorizontalListElement,
  Icon: () => IconElement,
  Image: () => ImageElement,
  Input: () => InputElement,
  MultiLineInput: () => MultiLineInputElement,
  Page: () => PageElement,
  SectionList: () => SectionListElement,
  PluginElement: () => PluginElement,
  SelectableList: () => SelectableListElement,
  Shape: () => ShapeElement,
  // A sheet is drawn by a component that isn't named after its type, unlike its neighbours.
  Sheet: () => SheetPlace,
  SwipeAction: () => SwipeActionElement,
  ShortList: () => ShortListElement,
  TabBar: () => TabBarElement,
  TabItem: () => TabItemElement,
  Text: () => TextElement,
  VerticalList: () => VerticalListElement,
  WebView: () => WebViewElement,
};

export function registerElements(): void {
  // The keys of the table become the registered type names as they stand, so renaming a key
  // unregisters that type. No load function is called here.
  for (const [type, load] of Object.entries(components)) offerNativeComponent(type, load);
}
