/*
 * Registers version 9 on import, without any behaviour entry.
 */
import { register } from './version_registry';

register(9, {
  message:
    'The result of a step that makes changes to a thing no longer keeps the fields that it would have changed.',
  date: 1601129650137,
});
