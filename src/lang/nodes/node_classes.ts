/*
 * Maps the registered name of each node class to the type of that class, which gives the
 * registry's functions their types. The imports are of types alone and vanish when compiled, so
 * the registry can know these classes without loading their modules or closing an import cycle.
 */
import type { Application } from '@/lang/app/Application';
import type { ApplicationVersion } from '@/lang/app/ApplicationVersion';
import type { Application as FakeApplication } from '@/lang/app/FakeApplication';
import type { CustomDefinition } from '@/lang/elements/CustomDefinition';
import type { CustomState } from '@/lang/elements/CustomState';
import type { Element } from '@/lang/elements/Element';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { GlobalElement } from '@/lang/elements/GlobalElement';
import type { Page } from '@/lang/elements/Page';
import type { Root } from '@/lang/elements/Root';
import type { State } from '@/lang/elements/State';
import type { Style } from '@/lang/elements/Style';
import type { StyleState } from '@/lang/elements/StyleState';
import type { Transition } from '@/lang/elements/Transition';
import type { DataSource } from '@/lang/expressions/DataSource';
import type { Empty } from '@/lang/expressions/Empty';
import type { Expression } from '@/lang/expressions/Expression';
import type { GeoAddressNode } from '@/lang/expressions/GeoAddressNode';
import type { Literal } from '@/lang/expressions/Literal';
import type { LiveExpression } from '@/lang/expressions/LiveExpression';
import type { MessageNode } from '@/lang/expressions/MessageNode';
import type { ObjectLiteral } from '@/lang/expressions/ObjectLiteral';
import type { TextExpression } from '@/lang/expressions/TextExpression';
import type { OptionAttribute } from '@/lang/option_sets/OptionAttribute';
import type { OptionSet } from '@/lang/option_sets/OptionSet';
import type { OptionValue } from '@/lang/option_sets/OptionValue';
import type { CustomField } from '@/lang/types/CustomField';
import type { CustomFieldState } from '@/lang/types/CustomFieldState';
import type { CustomType } from '@/lang/types/CustomType';
import type { PrivacyRole } from '@/lang/types/PrivacyRole';
import type { SecurableType } from '@/lang/types/SecurableType';
import type { StaticType } from '@/lang/types/StaticType';
import type { Action } from '@/lang/workflow/Action';
import type { API } from '@/lang/workflow/API';
import type {
  APIEventObject,
  Event,
  GenericEvent,
  WorkflowObject,
} from '@/lang/workflow/WorkflowObject';
import type { AppNode } from './AppNode';
import type { HasID } from './HasID';
import type { HasProperties } from './HasProperties';

/** The class of each kind of node, by the name under which it registers. */
export interface NodeClasses {
  /**
   * The three base classes are offered in the index and carry `lang_constructor` themselves.
   * Classes that go through `add` get the key written into that field, and `serialize` sends it as
   * `constructor_name`, so renaming a key changes what is sent.
   */
  AppNode: typeof AppNode;
  HasProperties: typeof HasProperties;
  HasID: typeof HasID;
  /**
   * Its module exports the class as `Application`, like the module of the next entry, hence the
   * alias in the import.
   */
  FakeApplication: typeof FakeApplication;
  Application: typeof Application;
  /**
   * `AppNode.app()` creates this one by name, from the root of the JSON.
   */
  ApplicationVersion: typeof ApplicationVersion;
  API: typeof API;
  CustomFieldState: typeof CustomFieldState;
  CustomType: typeof CustomType;
  StaticType: typeof StaticType;
  SecurableType: typeof SecurableType;
  CustomField: typeof CustomField;
  PrivacyRole: typeof PrivacyRole;
  OptionSet: typeof OptionSet;
  OptionAttribute: typeof OptionAttribute;
  OptionValue: typeof OptionValue;
  /**
   * `new_expression` doesn't look here: it calls the factory added for "expression", which chooses
   * the class by what is stored.
   */
  Expression: typeof Expression;
  Empty: typeof Empty;
  Literal: typeof Literal;
  ObjectLiteral: typeof ObjectLiteral;
  TextExpression: typeof TextExpression;
  LiveExpression: typeof LiveExpression;
  DataSource: typeof DataSource;
  MessageNode: typeof MessageNode;
  GeoAddressNode: typeof GeoAddressNode;
  WorkflowObject: typeof WorkflowObject;
  GenericEvent: typeof GenericEvent;
  /**
   * The DOM has a global `Event` too. Without the import this could still compile where the DOM
   * types are loaded, and mean the wrong class.
   */
  Event: typeof Event;
  APIEventObject: typeof APIEventObject;
  Action: typeof Action;
  State: typeof State;
  StyleState: typeof StyleState;
  CustomState: typeof CustomState;
  Transition: typeof Transition;
  Style: typeof Style;
  GenericElement: typeof GenericElement;
  /**
   * The import matters here as it does for `Event`, since `Element` is also a DOM global.
   */
  Element: typeof Element;
  Root: typeof Root;
  Page: typeof Page;
  CustomDefinition: typeof CustomDefinition;
  GlobalElement: typeof GlobalElement;
}
