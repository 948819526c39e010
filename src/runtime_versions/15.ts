/*
 * Registers version 15 on import and sets no behaviour entry.
 */
import { register } from './version_registry';

register(15, {
  message: 'Conditions keep their order as their list grows and when they are moved.',
  date: 1629989931728,
});
