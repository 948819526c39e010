import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { EventDefinition } from '@/lang/contracts/event';
import type { AuthorValue, JSONNode, StoredJSON } from '@/lang/contracts/values';
import type { Expression } from '@/lang/expressions/Expression';
import { get_static } from '@/lang/expressions/static_values';
import { S, shrink } from '@/lang/json/shrinks';
import { is_blank } from '@/u/shared/k_object';

/** The value of what is no property of its type, but may be stored as one; null when there is none. */
export function stored_member(json: JSONNode, name: 'style' | 'element_version'): AuthorValue {
  const stored_name = shrink(name);
  const places = [json._raw_child(stored_name), json._raw_gchild(S.properties, stored_name)];
  return places.map((stored) => get_static(stored)).find((value) => !is_blank(value)) ?? null;
}

export interface WithProperties {
  json: JSONNode;
  property(name: string): Expression;
  /** Of an element: the definition of its type. */
  E?: Pick<ElementDefinition, 'property_transformer'> | EventDefinition;
}

/** A reusable element keeps most of its properties in its definition, which finds them. */
export function stored_property(node: WithProperties, name: string): StoredJSON {
  return (node.E as ElementDefinition | undefined)?.property_transformer
    ? node.property(name).json._raw()
    : node.json._raw_gchild(S.properties, shrink(name));
}
