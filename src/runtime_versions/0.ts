/*
 * Importing this registers version 0, with a message but no date.
 */
import { register } from './version_registry';

register(0, {
  message: 'The behaviour of the platform when its runtime versions began.',
});
