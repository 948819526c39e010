import { announcement, register } from './version_registry';

register(10, {
  message: 'Text elements always show white space at the beginning of a line.',
  link: announcement(10),
  date: 1605895717933,
});
