import type { FieldRecord } from './fields';
import type { AuthorValue } from './values';

/**
 * The definition of an element type. A member is a value or a function, of the element's node or of
 * its instance; an absent flag counts as false.
 */
export interface ElementDefinition {
  display?: string;
  plugin_name?: string;
  supported_platforms?: 'web' | 'mobile' | 'both';
  field_names?: Record<string, FieldRecord>;
  property_applications?: AuthorValue[];
  /** False for a property that styles never give; true for one that they may. */
  styleable_properties?: Record<string, boolean>;
  [member: string]: AuthorValue;
}
