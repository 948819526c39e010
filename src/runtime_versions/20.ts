/*
 * Registers version 20 on import; its three changes are told in one message, without entries.
 */
import { register } from './version_registry';

register(20, {
  message:
    'The time zone of date and time inputs can be chosen. A focus group is placed against the padding and border of its reference element. The experimental feature for time zones ends.',
  date: 1670263960000,
});
