/*
 * Registers version 6 with resolve_constraints_6, which can keep empty values as a search when its
 * caller asks for it. No size limit is set here.
 */
import { resolve_constraints_6 } from './older_constraints';
import { register } from './version_registry';

register(6, {
  message:
    'Files of up to 5 GB can be uploaded, instead of 50 MB. Requests for files are redirected to the file store and no longer pass through the server.',
  date: 1585770930000,
  resolve_constraints: resolve_constraints_6,
});
