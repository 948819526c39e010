/*
 * Importing this registers version 16 by message and date alone.
 */
import { register } from './version_registry';

register(16, {
  message: 'Dropdowns look and behave alike in all browsers.',
  date: 1652972216000,
});
