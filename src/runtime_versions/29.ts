import { announcement, register } from './version_registry';

register(29, {
  message:
    'The file uploader stays enabled while a file is loading. Workflows evaluate repeating groups more reliably.',
  link: announcement(29),
  date: 1708100839000,
});
