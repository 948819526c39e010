/*
 * Defines the address of an image as a kind of text, with the operators of a file and one of its
 * own that writes processing options into the address. The file operators are requested for
 * 'file', so an image saved to the storage comes back typed as a file, not as an image.
 */
import { get_file_messages } from '@/core/core_elements/core_elements_utilities/file_messages';
import { generate_JS_to_kestro_error } from '@/core/core_elements/core_elements_utilities/plain_values';
import { add_processing_options } from '@/core/core_elements/shared/image_processing';
import { skip_image_processing } from '@/core/core_elements/shared/image_utils';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import { text_members } from '@/core/core_ktypes/utilities/text_members';

/** The address of an image. */
export default build_simple('image', {
  ...text_members,
  display: () => 'image',
  get_sample: () => 'image_name.png',
  JS_to_kestro(value) {
    // Only null and undefined become an empty address; 0 or false goes on to the error, unlike in
    // the file type.
    if (value == null) return '';
    return typeof value === 'string'
      ? value
      : generate_JS_to_kestro_error('image url as a string', value);
  },
  synonyms: ['text'],
  messages: {
    ...get_file_messages('file'),
    imgix_treatment: {
      description: ':processed with Imgix',
      ret_ktype: 'image',
      spot_data: 'SlidableAtom',
      field_names: {
        auto_enhance: {},
        q: { default: 75, optional: true },
        fm: { optional: true },
        extract_face: { default: false },
        facepad: { default: false },
        crop_to_fit: { default: false },
        red_eye: { default: false },
        blur: { default: false },
        blur_level: { default: 100 },
        mask: { default: false },
        pixel: { default: false },
        pixel_level: { default: 10 },
        sepia: { default: false },
        sepia_level: { default: 50 },
        mono: { default: false },
        mono_level: { default: '#3498db' },
      },
      // Has to stay a method: an arrow function would lose `this`, which supplies the empty value
      // of the return type.
      fn(value, _arg, properties) {
        if (typeof value !== 'string' || !value) return this.ret_ktype_null();
        // An address that `skip_image_processing` picks out is returned as it is. Others gain
        // query parameters, such as `blur=100` when `blur` is on and its level is left at the
        // default.
        return skip_image_processing(value) ? value : add_processing_options(value, properties);
      },
    },
  },
});
