import { announcement, register } from './version_registry';

register(16, {
  message: 'Dropdowns look and behave alike in all browsers.',
  link: announcement(16),
  date: 1652972216000,
});
