/*
 * Registers version 28 on import; one message covers both changes.
 */
import { register } from './version_registry';

register(28, {
  message:
    'Calls of the API connector state JSON as their content type. "Formatted as" rounds numbers correctly.',
  date: 1701439200000,
});
