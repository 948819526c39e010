/*
 * Registers version 4 with resolve_constraints_4 in place of the resolver in base.
 */
import { resolve_constraints_4 } from './older_constraints';
import { register } from './version_registry';

register(4, {
  message: 'Invisible text elements take no height.',
  date: 1537371411459,
  resolve_constraints: resolve_constraints_4,
});
