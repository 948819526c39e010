import { COMPOSER_INPUT_TYPES } from '@/constants/composer';
import { get_file_messages } from '@/core/core_elements/core_elements_utilities/file_messages';
import { generate_JS_to_kestro_error } from '@/core/core_elements/core_elements_utilities/plain_values';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import { cast_to_string } from '@/u/shared/k_string';

/** The address of an uploaded file. */
export default build_simple('file', {
  display: () => 'file',
  runmode_display: cast_to_string,
  equals: (a, b) => a === b,
  get_sample: () => 'file_name.png',
  get_kestro_null: () => '',
  cast: cast_to_string,
  get_JS_object: (value) => (value ? cast_to_string(value) : null),
  JS_to_kestro(value) {
    if (!value) return '';
    return typeof value === 'string'
      ? value
      : generate_JS_to_kestro_error('file url as a string', value);
  },
  convert_to_kestro_instance: cast_to_string,
  composer_input_type: COMPOSER_INPUT_TYPES.TEXT,
  synonyms: ['text', 'image'],
  can_sort: true,
  storable: true,
  bindable: false,
  messages: get_file_messages('file'),
});
