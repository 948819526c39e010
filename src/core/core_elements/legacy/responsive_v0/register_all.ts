/*
 * Enters, as a side effect of being imported, which property applications the element types get: a
 * page its background, most others a minimum width.
 */
import { MinWidth } from '@/core/property_applications/sizes';
import { Background } from '@/core/property_applications/surfaces';
import { set_legacy_element_modifications } from './element_modifications';

set_legacy_element_modifications('Page', { property_applications: [new Background()] });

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
/**
 * One instance serves all the types listed, so it must keep nothing that belongs to a single one.
 */
const property_applications = [new MinWidth()];
for (const type of drawn_with_min_width) {
  set_legacy_element_modifications(type, { property_applications });
}

// These two get an entry as well, but without property applications.
for (const type of ['RepeatingGroup', 'GroupFocus']) set_legacy_element_modifications(type, {});
