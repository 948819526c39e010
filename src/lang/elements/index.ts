/*
 * Registers the element classes with the node registry and decides which class wraps a stored
 * place. A request for an element passes through a cache on its JSON node to make(), which goes by
 * the stored type first, then by the collection, and otherwise takes Element. Importing this
 * module has effects: it fills the registry and gives the database classes their ElementInstance.
 * The default export makes runtime instances of the nodes.
 */
import { GLOBAL_ELEMENTS } from '@/constants/elements';
import { ElementInstance, type InstanceMode } from '@/core/element_instance';
import db_classes from '@/db/db';
import '@/lang/expressions';
import type { JSONNode } from '@/lang/contracts/values';
import * as nodes from '@/lang/nodes';
import '@/lang/workflow/workflow_items';
import { CustomDefinition } from './CustomDefinition';
import { CustomState } from './CustomState';
import { Element } from './Element';
import { GenericElement } from './GenericElement';
import { GlobalElement } from './GlobalElement';
import { Page } from './Page';
import { Root } from './Root';
import { ServerElementInstance } from './ServerElementInstance';
import { State } from './State';
import { Style } from './Style';
import { StyleState } from './StyleState';
import { Transition } from './Transition';

export { NOT_STATIC_PROP as NOT_STATIC, STATE_NOT_READY } from '@/constants/elements';
export { get_short_display } from '@/core/core_elements/core_elements_utilities/element_helpers';
export {
  add_layout_resizing_key,
  create_layout_resizing_keylist,
} from '@/core/core_elements/core_elements_utilities/layout_resizing';
export { seen_custom_names, seen_default_names } from './state_edit_mode';
export { transition_fns } from './Transition';

// Each class is wrapped in a function, so it is looked up when asked for. Other modules can then
// create nodes by name without importing the class, as StyleState does for State.
nodes.offer({
  State: () => State,
  StyleState: () => StyleState,
  CustomState: () => CustomState,
  Transition: () => Transition,
  Style: () => Style,
  GenericElement: () => GenericElement,
  Element: () => Element,
  Root: () => Root,
  Page: () => Page,
  CustomDefinition: () => CustomDefinition,
  GlobalElement: () => GlobalElement,
});

type RootKind = 'Page' | 'CustomDefinition' | 'GlobalElement';

const by_type = new Map<string, RootKind>([
  ['Page', 'Page'],
  ['CustomDefinition', 'CustomDefinition'],
  ...GLOBAL_ELEMENTS.map((type) => [type, 'GlobalElement'] as const),
]);

/** What a root is whose record tells no type, or one that only the editor knows. */
const by_collection = new Map<string, RootKind>([
  ['pages', 'Page'],
  ['mobile_views', 'Page'],
  ['element_definitions', 'CustomDefinition'],
  ['global_elements', 'GlobalElement'],
]);

function make(json: JSONNode, style_flag?: boolean): GenericElement {
  const type = json.text('type') ?? '';
  // A record without a type gives '', which matches no root type, so its place decides: directly
  // under mobile_views it becomes a Page.
  const kind = by_type.get(type) ?? kind_of_place(json);
  // The style flag reaches Element only; root kinds are built from the JSON alone.
  return kind ? new (nodes.get(kind))(json) : new Element(json, style_flag);
}

function kind_of_place(json: JSONNode) {
  const collection = json.parent();
  const kind = collection && by_collection.get(collection.name());
  // Path and name are equal only for a collection at the top level. A deeper node that happens to
  // be called 'pages' therefore doesn't turn its children into pages.
  return kind && collection.path() === collection.name() ? kind : undefined;
}

// One node per place, so that all instances of an element share what it has worked out.
nodes.add_generic('element', (json: JSONNode, style_flag?: boolean) =>
  json.smart_cache('element', make, style_flag),
);

// The database builds instances from their plain forms, but must not load what draws them.
Object.assign(db_classes, { ElementInstance });

/** Makes the runtime objects of elements, in one of the modes. */
export default {
  ElementInstance: (element: GenericElement, mode: InstanceMode) =>
    new ElementInstance(element, mode),
  // Made without a parent, so it is the top of its tree; compute_properties links the children to
  // it.
  ServerElementInstance: (element: GenericElement) => new ServerElementInstance(element),
  ...ElementInstance.modes,
};
