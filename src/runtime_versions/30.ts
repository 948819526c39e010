/*
 * Importing this registers version 30 with only message and date.
 */
import { register } from './version_registry';

register(30, {
  message: "Backend workflows that run with an administrator's API token ignore privacy rules.",
  date: 1737556932000,
});
