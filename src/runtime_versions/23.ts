/*
 * Importing this registers version 23 with just message and date.
 */
import { register } from './version_registry';

register(23, {
  message: 'Workflows on the server apply the permissions of the current user in every case.',
  date: 1684949231611,
});
