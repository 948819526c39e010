/*
 * Registers version 25 on import; the user agent isn't set here.
 */
import { register } from './version_registry';

register(25, {
  message: 'Calls to outside APIs name a default user agent.',
  date: 1688634000000,
});
