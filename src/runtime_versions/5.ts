/*
 * Registers version 5 with a size limit for uploads; its date equals that of version 4.
 */
import { register } from './version_registry';

register(5, {
  message:
    'Searches and filters no longer drop a constraint because its value is empty, unless they are told to ignore empty constraints.',
  date: 1537371411459,
  // Exactly 50,000,000 bytes still pass; one more is too large.
  fileupload_too_large: (bytes) => bytes > 50_000_000,
});
