/*
 * Importing this registers version 2, which has no behaviour entry.
 */
import { register } from './version_registry';

register(2, {
  message: 'Containers of fixed width are laid out correctly by the responsive engine.',
  date: 1525714293007,
});
