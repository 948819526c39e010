/*
 * Importing this registers version 26 by its message and date.
 */
import { register } from './version_registry';

register(26, {
  message: "The conditions of a style apply over an element's overrides of that style.",
  date: 1694714312000,
});
