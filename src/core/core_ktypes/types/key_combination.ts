/*
 * Defines a keyboard shortcut as a value held and shown as text, with a single operator that tests
 * for one given combination.
 */
import { COMPOSER_INPUT_TYPES } from '@/constants/composer';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import { cast_to_string } from '@/u/shared/k_string';

export default build_simple('key_combination', {
  display: () => 'keyboard shortcut',
  runmode_display: cast_to_string,
  equals: (a, b) => a === b,
  get_sample: () => 'Shift',
  cast: cast_to_string,
  composer_input_type: COMPOSER_INPUT_TYPES.KEY_COMBINATION,
  synonyms: ['text'],
  messages: {
    equals: {
      description: ' is ',
      ret_ktype: 'sys.bool',
      arg_ktype: 'text',
      // Both sides are compared as they come, without a cast, so the order and case of the text
      // matter.
      fn: (value, arg) => value === arg,
    },
  },
});
