import { GLOBAL_ELEMENTS } from '@/constants/elements';
import { ElementInstance, type InstanceMode } from '@/core/element_instance';
import db_classes from '@/db/db';
import '@/lang/expressions';
import type { JSONNode } from '@/lang/contracts/values';
import { add, add_generic } from '@/lang/nodes';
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
export const { transition_fns } = Transition;

add('State', State);
add('StyleState', StyleState);
add('CustomState', CustomState);
add('Transition', Transition);
add('Style', Style);
add('GenericElement', GenericElement, { abstract: true });
add('Element', Element);
add('Root', Root, { abstract: true });
add('Page', Page);
add('CustomDefinition', CustomDefinition);
add('GlobalElement', GlobalElement);

const by_type = new Map<string, new (json: JSONNode) => Root>([
  ['Page', Page],
  ['CustomDefinition', CustomDefinition],
  ...GLOBAL_ELEMENTS.map((type) => [type, GlobalElement] as const),
]);

/** What a root is whose record tells no type, or one that only the editor knows. */
const by_collection = new Map<string, new (json: JSONNode) => Root>([
  ['pages', Page],
  ['mobile_views', Page],
  ['element_definitions', CustomDefinition],
  ['global_elements', GlobalElement],
]);

function make(json: JSONNode, style_flag?: boolean): GenericElement {
  const type = json.text('type') ?? '';
  const kind = by_type.get(type) ?? kind_of_place(json);
  return kind ? new kind(json) : new Element(json, style_flag);
}

function kind_of_place(json: JSONNode) {
  const collection = json.parent();
  const kind = collection && by_collection.get(collection.name());
  return kind && collection.path() === collection.name() ? kind : undefined;
}

// One node per place, so that all instances of an element share what it has worked out.
add_generic('element', (json: JSONNode, style_flag?: boolean) =>
  json.smart_cache('element', make, style_flag),
);

// The database builds instances from their plain forms, but must not load what draws them.
Object.assign(db_classes, { ElementInstance });

/** Makes the runtime objects of elements, in one of the modes. */
export default {
  ElementInstance: (element: GenericElement, mode: InstanceMode) =>
    new ElementInstance(element, mode),
  ServerElementInstance: (element: GenericElement) => new ServerElementInstance(element),
  ...ElementInstance.modes,
};
