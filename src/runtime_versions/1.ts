/*
 * Importing this registers version 1 by its message and date alone.
 */
import { register } from './version_registry';

register(1, {
  message:
    'The operators that move and change dates give the result that the calendar shows, also across a change of the clocks.',
  date: 1522863076584,
});
