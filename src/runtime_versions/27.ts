/*
 * Registers version 27 on import, with no entry for behaviour.
 */
import { register } from './version_registry';

register(27, {
  message: "Data triggers that auto-binding starts run in the browser's time zone.",
  date: 1697740086364,
});
