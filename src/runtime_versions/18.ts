/*
 * Registers version 18 with a MAX_POPUP_ZINDEX computed as one above POPUP_ZINDEX, where base
 * takes a constant.
 */
import { POPUP_ZINDEX } from '@/constants/runmode';
import { register } from './version_registry';

register(18, {
  message:
    'The padding of date and time pickers and of picture uploaders matches that of the other inputs.',
  date: 1664383262000,
  MAX_POPUP_ZINDEX: POPUP_ZINDEX + 1,
});
