/*
 * Declares the fields that paint an element's surface, with their defaults and the CSS properties
 * that animate for them. Each call leaves out the list of properties, so uses_properties holds all
 * fields of the group unless a type leaves some alone. The data becomes the prototype of the
 * instances, which therefore share these records: changing one through an instance changes it for
 * the others too. Keys of transition_properties need not be fields, as the radius entries of the
 * border show.
 */
import { application } from './PropertyApplication';

/**
 * The default of 100 is a percentage-like scale, whereas the CSS property of the same name runs
 * from 0 to 1.
 */
export const Opacity = application('Opacity', {
  field_names: {
    opacity: { default: 100 },
  },
  transition_properties: { opacity: 'opacity' },
});

/**
 * CSS turns an element through transform, so that is what animates when the angle changes.
 */
export const Rotation = application('Rotation', {
  field_names: {
    rotation_angle: { default: 0 },
  },
  transition_properties: { rotation_angle: 'transform' },
});

/** Each side comes with the corner that its roundness rounds. */
export const Border = application('Border', {
  field_names: {
    border_style: { default: 'none' },
    border_width: { default: 1 },
    border_color: { default: '#000000' },
    border_roundness: { default: 0 },
    four_border_style: { default: false },
    border_style_top: { default: 'none' },
    border_width_top: { default: 1 },
    border_color_top: { default: '#000000' },
    border_roundness_top: { default: 0 },
    border_style_right: { default: 'none' },
    border_width_right: { default: 1 },
    border_color_right: { default: '#000000' },
    border_roundness_right: { default: 0 },
    border_style_bottom: { default: 'none' },
    border_width_bottom: { default: 1 },
    border_color_bottom: { default: '#000000' },
    border_roundness_bottom: { default: 0 },
    border_style_left: { default: 'none' },
    border_width_left: { default: 1 },
    border_color_left: { default: '#000000' },
    border_roundness_left: { default: 0 },
  },
  transition_properties: {
    border_width: 'border-width',
    border_color: 'border-color',
    // Transitions speak of a radius where the properties say roundness.
    border_radius: 'border-radius',
    border_width_top: 'border-top-width',
    border_color_top: 'border-top-color',
    border_radius_top: 'border-top-left-radius',
    border_width_right: 'border-right-width',
    border_color_right: 'border-right-color',
    border_radius_right: 'border-top-right-radius',
    border_width_bottom: 'border-bottom-width',
    border_color_bottom: 'border-bottom-color',
    border_radius_bottom: 'border-bottom-right-radius',
    border_width_left: 'border-left-width',
    border_color_left: 'border-left-color',
    border_radius_left: 'border-bottom-left-radius',
  },
});

/**
 * One transition entry, under background_style, stands for the whole group: it names the CSS
 * shorthand background, which covers colour and image alike. The other fields, bgcolor among them,
 * have no entry of their own. Fields with an empty record, such as background_image, have no
 * default.
 */
export const Background = application('Background', {
  field_names: {
    background_style: { default: 'none' },
    bgcolor: { default: '#FFFFFF' },
    background_color_if_empty_image: { default: 'rgba(255, 255, 255, 0.0)' },
    background_image: {},
    background_size_cover: {},
    center_background: {},
    crop_responsive: {},
    repeat_background_vertical: {},
    repeat_background_horizontal: {},
    background_gradient_style: { default: 'linear' },
    background_gradient_from: { default: '#FFFFFF' },
    background_gradient_mid: {},
    background_gradient_to: { default: '#AAAAAA' },
    background_gradient_direction: { default: 'top' },
    background_gradient_custom_angle: { default: 45 },
    background_radial_gradient_xpos: { default: 10 },
    background_radial_gradient_ypos: { default: 10 },
    background_radial_gradient_size: { default: 'farthest-corner' },
    background_radial_gradient_shape: { default: 'ellipse' },
  },
  transition_properties: { background_style: 'background' },
});

/**
 * As with the background, a single entry under the style field covers offsets, blur, spread and
 * colour, since CSS holds them in one box-shadow value. The default level 'none' is not in the
 * table that shadow_of_level reads, so it gives a depth of 0.
 */
export const BoxShadow = application('BoxShadow', {
  no_solid_support: true,
  field_names: {
    boxshadow_style: { default: 'none' },
    boxshadow_horizontal: { default: 2 },
    boxshadow_vertical: { default: 2 },
    boxshadow_blur: { default: 4 },
    boxshadow_color: { default: '#AAAAAA' },
    boxshadow_spread: { default: 0 },
    // Of mobile views, which know levels instead of free shadows.
    boxshadow_enable: { default: false },
    elevation_level: { default: 'none' },
  },
  transition_properties: { boxshadow_style: 'box-shadow' },
});

/** Paints a described gradient, not an element's properties. */
export const SimpleGradient = application('SimpleGradient', { field_names: {} });
