import { announcement, register } from './version_registry';

register(28, {
  message:
    'Calls of the API connector state JSON as their content type. "Formatted as" rounds numbers correctly.',
  link: announcement(28),
  date: 1701439200000,
});
