import * as older_text from './older_text';
import { register } from './version_registry';

register(3, {
  message: 'Custom HTML in the header of a page is rendered as written.',
  date: 1526335265254,
  // Only old web pages need it, so no phone loads it.
  apply_dynamic_properties_text: (instance) => older_text.apply_dynamic_properties_text(instance),
});
