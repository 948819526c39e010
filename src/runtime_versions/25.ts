import { announcement, register } from './version_registry';

register(25, {
  message: 'Calls to outside APIs name a default user agent.',
  link: announcement(25),
  date: 1688634000000,
});
