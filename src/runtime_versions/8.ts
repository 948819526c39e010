/*
 * Importing this registers version 8 by message and date alone.
 */
import { register } from './version_registry';

register(8, {
  message: 'Multiline inputs that stretch to fit their content start with one row instead of two.',
  date: 1596721120000,
});
