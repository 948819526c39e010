/*
 * Registers version 19 on import; it sets no z-index of its own.
 */
import { register } from './version_registry';

register(19, {
  message:
    'Popups lie above each other in the order in which they are shown. Date and time inputs use their own font for the buttons of the calendar.',
  date: 1668709780446,
});
