import type { PropertyApplication } from '@/core/property_applications/PropertyApplication';
import { MinWidth } from '@/core/property_applications/sizes';
import { Background } from '@/core/property_applications/surfaces';
import type { WebHalf } from '@/lang/contracts/element_definition';

type Hooks =
  | 'initialize'
  | 'register'
  | 'position_canvas'
  | 'do_show'
  | 'do_hide'
  | 'get_container_width'
  | 'attempt_size_only_draw';

/** What a type has beside its definition, or does in its place, on pages of the older web layout. */
export interface LegacyElementModification extends Pick<WebHalf, Hooks> {
  property_applications?: PropertyApplication[];
  /** Members of the definition, whatever the layout. */
  additional_data?: WebHalf;
}

const drawn_with_min_width = [
  'Text',
  'Button',
  'Icon',
  'Link',
  'Image',
  'Shape',
  'Alert',
  'Video',
  'HTML',
  'GoogleMap',
  'Group',
  'Popup',
  'FloatingGroup',
  'GroupWithFocus',
  'Input',
  'MultiLineInput',
  'Checkbox',
  'Dropdown',
  'AutocompleteDropdown',
  'RadioButtons',
  'SliderInput',
  'DateInput',
  'PictureInput',
  'FileInput',
];

/** What phones know of the types as well. */
function known_everywhere(type: string): LegacyElementModification | undefined {
  if (type === 'Page') return { property_applications: [new Background()] };
  if (drawn_with_min_width.includes(type)) return { property_applications: [new MinWidth()] };
  return undefined;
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
  modifications.get(type) ?? known_everywhere(type);
