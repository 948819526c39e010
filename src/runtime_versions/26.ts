import { announcement, register } from './version_registry';

register(26, {
  message: "The conditions of a style apply over an element's overrides of that style.",
  link: announcement(26),
  date: 1694714312000,
});
