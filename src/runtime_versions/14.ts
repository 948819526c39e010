import { announcement, register } from './version_registry';

register(14, {
  message: 'Some payment actions charge the correct amount in currencies without decimals.',
  link: announcement(14),
  date: 1624281552106,
});
