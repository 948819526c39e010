import type { PropertyApplication } from '@/core/property_applications/PropertyApplication';
import { MinWidth } from '@/core/property_applications/sizes';
import type { ElementDefinition } from '@/lang/contracts/element_definition';

/** What a type has beside its definition for pages of the older web layout. */
export interface LegacyElementModification {
  property_applications?: PropertyApplication[];
  /** Members of the definition, whatever the layout. */
  additional_data?: Partial<ElementDefinition>;
}

const modifications = new Map<string, LegacyElementModification>();

/** Counts for types that are built later. */
export function set_legacy_element_modifications(
  type: string,
  modification: LegacyElementModification = { property_applications: [new MinWidth()] },
): void {
  modifications.set(type, modification);
}

export const get_element_modifications = (type: string): LegacyElementModification | undefined =>
  modifications.get(type);
