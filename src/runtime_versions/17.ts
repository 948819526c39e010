/*
 * Registers version 17 on import; no date function is set here.
 */
import { register } from './version_registry';

register(17, {
  message:
    "Dates that the server reads from texts are read in the user's time zone instead of UTC.",
  date: 1654802861961,
});
