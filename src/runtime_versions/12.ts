/*
 * Registers version 12 with login entries that differ from base: separate constants for an unknown
 * user and a wrong password.
 */
import { NO_SUCH_USER, WRONG_PASSWORD } from '@/constants/auth';
import { register } from './version_registry';

register(12, {
  message: 'Inputs with a number format need a number as their initial content.',
  date: 1614958909000,
  NO_SUCH_USER,
  WRONG_PASSWORD,
  wrong_password_msg: "Sorry, that's not the right password",
  throw_on_failed_pwd_reset: true,
});
