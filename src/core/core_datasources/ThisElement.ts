/*
 * Gives the live instance that the expression is evaluated for, typed by its element. Where is_api
 * answers true, the value is the type's null.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import * as state_keys from '@/lang/evaluation/state_keys';
import { or_throw } from '@/lib';

/** The element that the expression belongs to. */
export const ThisElement: DatasourcePlugin = {
  field_names: {},
  get_ktype: (_get_property, node) => node.context_element()?.get_ktype_id() ?? 'null',
  get_runmode_ktype: (_stored, { element }) => element?.element.get_ktype_id() ?? 'null',
  evaluate: (_properties, { element }, ktype) =>
    or_throw().is_api?.() ? ktype.get_kestro_null() : element,
  get_unique_string: () => state_keys.ThisElement(),
  is_client_state: () => true,

  light_evaluation: false,
  allowed_when_restricted: false,
  allowed_on_element: true,
  allowed_on_client_wf: true,
  allowed_on_server_wf: false,
  allowed_in_style_conditionals: () => true,
  additional_context_filter({ properties }, { owner_type, owner_node }) {
    // Without an element_id only an owner of type State qualifies. With one, the owner has to be a
    // Workflow whose owner_node has exactly that element as its context element.
    if (!properties?.element_id) return owner_type === 'State';
    const is_its_element = owner_node?.context_element()?.id() === properties.element_id;
    return owner_type === 'Workflow' && is_its_element;
  },
};
