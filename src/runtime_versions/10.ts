/*
 * Registers version 10 on import, without any entry for changed behaviour.
 */
import { register } from './version_registry';

register(10, {
  message: 'Text elements always show white space at the beginning of a line.',
  date: 1605895717933,
});
