/*
 * A partial type plugin that routes its conversions through cast_to_string and leaves the other
 * members to whoever completes it.
 */
import { COMPOSER_INPUT_TYPES } from '@/constants/composer';
import type { KtypePlugin } from '@/lang/contracts/ktype';
import { cast_to_string } from '@/u/shared/k_string';

/** What the stored types have in common whose values are texts. */
export const text_members = {
  runmode_display: cast_to_string,
  equals: (a, b) => a === b,
  get_kestro_null: () => '',
  cast: cast_to_string,
  // Empty text becomes null here, whereas get_kestro_null stands for null with empty text.
  get_JS_object: (value) => (value ? cast_to_string(value) : null),
  convert_to_kestro_instance: cast_to_string,
  composer_input_type: COMPOSER_INPUT_TYPES.TEXT,
  storable: true,
  bindable: false,
} satisfies Partial<KtypePlugin>;
