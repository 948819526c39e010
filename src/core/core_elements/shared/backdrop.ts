import client_config from '@/client_config';
import type { FieldRecord } from '@/lang/contracts/fields';

const fixed = { no_states: true };

const backdrop: Record<string, FieldRecord> = {
  background_style: { default: 'bgcolor', ...fixed },
  bgcolor: { default: '#FFFFFF' },
  background_gradient_direction: { default: 'top' },
  background_gradient_custom_angle: { default: 45 },
  background_gradient_from: { default: '#FFFFFF' },
  background_gradient_to: { default: '#AAAAAA' },
  background_gradient_mid: { optional: true },
  background_gradient_style: { default: 'linear' },
  background_radial_gradient_shape: { default: 'ellipse' },
  background_radial_gradient_size: { default: 'farthest-corner' },
  background_radial_gradient_xpos: { default: 10 },
  background_radial_gradient_ypos: { default: 10 },
  background_image: {},
  center_background: {},
  background_size_cover: {},
  repeat_background_vertical: {},
  repeat_background_horizontal: {},
  image_paralax: { default: false, ...fixed },
  paralax_speed: { default: 0.2, ...fixed },
  background_color_if_empty_image: { default: 'rgba(255, 255, 255, 0.0)', ...fixed },
  video_image_fallback: {},
  video_silence: { default: true },
};

/** What a page's background knows, without the start that all these names have as fields. */
export const backdrop_names: readonly string[] = [
  ...Object.keys(backdrop),
  'crop_responsive',
  'video_source',
];

/** What lies behind the content of a page or a view: a style may give all of it. */
export const backdrop_field_names: Record<string, FieldRecord> = {
  ...Object.fromEntries(
    Object.entries(backdrop).map(([name, field]) => [
      `backdrop_${name}`,
      { ...field, in_style: true },
    ]),
  ),
  backdrop_video_source: {
    in_style: true,
    get default() {
      return `https://${client_config.cdn_host}/backdrop.mp4`;
    },
  },
};
