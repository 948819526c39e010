/*
 * Registers version 21 on import, by message and date alone.
 */
import { register } from './version_registry';

register(21, {
  message: 'Pages are rendered in a new way that prepares properties on the server.',
  date: 1673288443000,
});
