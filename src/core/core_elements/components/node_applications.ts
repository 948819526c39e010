/*
 * Handles the property applications that have to work on a real node, since they can't be turned
 * into component styles. One function picks them from an element, the other runs one of them on
 * the drawn node with each new set of values. The propertyApplicationStyles of styling.ts take
 * those without the no_solid_support mark.
 */
import type { PropertyApplication } from '@/core/property_applications/PropertyApplication';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { on_property_change } from '@/lang/evaluation/element_eval';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { apply_directly, writes_styles } from '../core_elements_utilities/web_layer';

/** Those that share a node with others, or write more than styles. */
export const applications_to_node = (element: GenericElement): PropertyApplication[] =>
  element
    .get_property_applications()
    .filter((application) => application.no_solid_support && writes_styles(application));

/** Applies the values to the element's node, now and whenever they change. */
export function follow_application(
  application: PropertyApplication,
  instance: WebElementInstance,
): void {
  const { uses_properties, sel_fn } = application;
  const names = [...uses_properties, ...(instance.element.E.additional_uses_properties ?? [])];
  let _first_time = true;
  on_property_change(instance, names, (values) => {
    const node = instance.drawn_node;
    // Leaving before the flag is cleared keeps _first_time true until a node has really been
    // styled.
    if (!node) return;
    const canvas = sel_fn ? node.find(sel_fn) : node;
    apply_directly(application, { ...values, _first_time }, canvas as never, instance);
    _first_time = false;
  });
}
