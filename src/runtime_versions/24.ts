/*
 * Registers version 24 on import, without an entry for behaviour.
 */
import { register } from './version_registry';

register(24, {
  message: 'Structured results of API calls tell correctly whether they are empty.',
  date: 1687989750000,
});
