/*
 * Completes a definition from the legacy modifications found under its plugin name, and returns
 * the same object.
 */
import { get_element_modifications } from '@/core/core_elements/legacy/responsive_v0/element_modifications';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import type { ElementDefinition } from '@/lang/contracts/element_definition';

/** Adds to a definition, in place, what its type has for the older web layout. */
export function wrap_core_element(definition: ElementDefinition): ElementDefinition {
  const legacy = get_element_modifications(definition.plugin_name ?? '');
  // This comes before the applications are read, so a list or a responsive flag among the copied
  // data counts below.
  for (const [name, value] of Object.entries(legacy?.additional_data ?? {})) {
    if (value !== undefined) Object.assign(definition, { [name]: value });
  }
  const listed = definition.property_applications ?? [];
  // Keeps a second ResponsiveElement from being added to a type that lists one.
  const is_placed =
    definition.uses_css_responsive ||
    listed.some(({ class_name }) => class_name === 'ResponsiveElement');
  definition.property_applications = [
    ...listed,
    ...(is_placed ? [] : [new ResponsiveElement()]),
    ...(legacy?.property_applications ?? []),
  ];
  return definition;
}
