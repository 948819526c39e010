import { POPUP_ZINDEX } from '@/constants/runmode';
import { announcement, register } from './version_registry';

register(18, {
  message:
    'The padding of date and time pickers and of picture uploaders matches that of the other inputs.',
  link: announcement(18),
  date: 1664383262000,
  MAX_POPUP_ZINDEX: POPUP_ZINDEX + 1,
});
