import { announcement, register } from './version_registry';

register(27, {
  message: "Data triggers that auto-binding starts run in the browser's time zone.",
  link: announcement(27),
  date: 1697740086364,
});
