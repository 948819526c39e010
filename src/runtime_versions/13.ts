/*
 * Registers version 13 on import; the login entries themselves are not set here.
 */
import { register } from './version_registry';

register(13, {
  message:
    'Every failed login gives the same message, and a password reset for an e-mail address without an account ends silently, so that nobody can find out who has an account.',
  date: 1620413682153,
});
