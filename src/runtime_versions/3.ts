import { apply_dynamic_properties_text } from './older_text';
import { register } from './version_registry';

register(3, {
  message: 'Custom HTML in the header of a page is rendered as written.',
  date: 1526335265254,
  apply_dynamic_properties_text,
});
