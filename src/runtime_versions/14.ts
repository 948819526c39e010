/*
 * Registers version 14 on import, with only a message and a date.
 */
import { register } from './version_registry';

register(14, {
  message: 'Some payment actions charge the correct amount in currencies without decimals.',
  date: 1624281552106,
});
