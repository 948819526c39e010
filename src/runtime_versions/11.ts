/*
 * Registers version 11 on import; it consists of message and date.
 */
import { register } from './version_registry';

register(11, {
  message:
    'Consecutive database actions of a workflow are sent together, which makes workflows faster.',
  date: 1610956800000,
});
