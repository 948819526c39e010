/*
 * Registers version 22 on import and adds no behaviour entry.
 */
import { register } from './version_registry';

register(22, {
  message: 'The settings have a section of advanced options for features of time zones.',
  date: 1681935138000,
});
