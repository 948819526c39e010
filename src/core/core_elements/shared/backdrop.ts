/*
 * Declares the background fields of pages and views under a common prefix, and derives from them
 * the list of names without it. The list follows the record, so a field added here shows up in
 * get_backdrop_names with no further change; crop_responsive is the one name added there by hand.
 */
import client_config from '@/client_config';
import type { FieldRecord } from '@/lang/contracts/fields';

const fixed = { no_states: true };
/**
 * get_backdrop_names cuts off as many characters as this has without checking them, so every key
 * of the record must begin with it: backdrop_bgcolor becomes bgcolor, and a key without the prefix
 * would lose its own first letters.
 */
const PREFIX = 'backdrop_';

/** What lies behind the content of a page or a view: a style may give all of it. */
export const backdrop_field_names: Record<string, FieldRecord> = {
  backdrop_background_style: { default: 'bgcolor', ...fixed, in_style: true },
  backdrop_bgcolor: { default: '#FFFFFF', in_style: true },
  backdrop_background_gradient_direction: { default: 'top', in_style: true },
  backdrop_background_gradient_custom_angle: { default: 45, in_style: true },
  backdrop_background_gradient_from: { default: '#FFFFFF', in_style: true },
  backdrop_background_gradient_to: { default: '#AAAAAA', in_style: true },
  backdrop_background_gradient_mid: { optional: true, in_style: true },
  backdrop_background_gradient_style: { default: 'linear', in_style: true },
  backdrop_background_radial_gradient_shape: { default: 'ellipse', in_style: true },
  backdrop_background_radial_gradient_size: { default: 'farthest-corner', in_style: true },
  backdrop_background_radial_gradient_xpos: { default: 10, in_style: true },
  backdrop_background_radial_gradient_ypos: { default: 10, in_style: true },
  backdrop_background_image: { in_style: true },
  backdrop_center_background: { in_style: true },
  backdrop_background_size_cover: { in_style: true },
  backdrop_repeat_background_vertical: { in_style: true },
  backdrop_repeat_background_horizontal: { in_style: true },
  backdrop_image_paralax: { default: false, ...fixed, in_style: true },
  backdrop_paralax_speed: { default: 0.2, ...fixed, in_style: true },
  backdrop_background_color_if_empty_image: {
    default: 'rgba(255, 255, 255, 0.0)',
    ...fixed,
    in_style: true,
  },
  backdrop_video_image_fallback: { in_style: true },
  backdrop_video_silence: { default: true, in_style: true },
  backdrop_video_source: {
    in_style: true,
    // A getter, so the host is read from the configuration on each access and not when the module
    // loads. Spreading this entry into a new object would fix the address at that moment.
    get default() {
      return `https://${client_config.cdn_host}/backdrop.mp4`;
    },
  },
};

/** What a page's background knows, without the start that all these names have as fields. */
export const get_backdrop_names = (): string[] => [
  ...Object.keys(backdrop_field_names).map((name) => name.slice(PREFIX.length)),
  'crop_responsive',
];
