/*
 * Registers version 29 on import, with one message for two changes.
 */
import { register } from './version_registry';

register(29, {
  message:
    'The file uploader stays enabled while a file is loading. Workflows evaluate repeating groups more reliably.',
  date: 1708100839000,
});
