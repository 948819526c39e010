/*
 * Registers version 7 on import; it names no resolver for constraints.
 */
import { register } from './version_registry';

register(7, {
  message:
    'The option to ignore empty constraints also applies to empty lists as values of "in" and "not in".',
  date: 1590523580000,
});
