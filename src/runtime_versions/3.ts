/*
 * Registers version 3 with its own way to apply dynamic text properties.
 */
import { safe_require } from '@/shared/safe_require';
import { register } from './version_registry';

register(3, {
  message: 'Custom HTML in the header of a page is rendered as written.',
  date: 1526335265254,
  // The module is required only when this is called, not when the version is registered.
  apply_dynamic_properties_text: (instance) =>
    safe_require('./core/core_elements/legacy/responsive_v0/shared/text').apply_older_text(
      instance,
    ),
});
