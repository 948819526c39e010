import { announcement, register } from './version_registry';

register(2, {
  message: 'Containers of fixed width are laid out correctly by the responsive engine.',
  link: announcement(2),
  date: 1525714293007,
});
