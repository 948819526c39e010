/*
 * Defines the address of an uploaded file as a kind of text. General behaviour comes from
 * `text_members`, spread first so that the members after it win, and the operators come from
 * `get_file_messages`.
 */
import { get_file_messages } from '@/core/core_elements/core_elements_utilities/file_messages';
import { generate_JS_to_kestro_error } from '@/core/core_elements/core_elements_utilities/plain_values';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import { text_members } from '@/core/core_ktypes/utilities/text_members';

/** The address of an uploaded file. */
export default build_simple('file', {
  ...text_members,
  display: () => 'file',
  get_sample: () => 'file_name.png',
  JS_to_kestro(value) {
    // Any falsy value, 0 and false included, becomes an empty address instead of an error.
    if (!value) return '';
    return typeof value === 'string'
      ? value
      : generate_JS_to_kestro_error('file url as a string', value);
  },
  synonyms: ['text', 'image'],
  can_sort: true,
  messages: get_file_messages('file'),
});
