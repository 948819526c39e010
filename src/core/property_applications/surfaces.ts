import { with_defaults } from './fields';
import { application } from './PropertyApplication';

export const Opacity = application('Opacity', {
  field_names: with_defaults({ opacity: 100 }),
  transition_properties: { opacity: 'opacity' },
});

export const Rotation = application('Rotation', {
  field_names: with_defaults({ rotation_angle: 0 }),
  transition_properties: { rotation_angle: 'transform' },
});

const border = {
  border_style: 'none',
  border_width: 1,
  border_color: '#000000',
  border_roundness: 0,
};
/** Each side with the corner that its roundness rounds. */
const sides = [
  ['top', 'top-left'],
  ['right', 'top-right'],
  ['bottom', 'bottom-right'],
  ['left', 'bottom-left'],
] as const;

const border_of_sides = sides.flatMap(([side]) =>
  Object.entries(border).map(([name, value]) => [`${name}_${side}`, value]),
);
// Transitions speak of a radius where the properties say roundness.
const transitions_of_sides = sides.flatMap(([side, corner]) => [
  [`border_width_${side}`, `border-${side}-width`],
  [`border_color_${side}`, `border-${side}-color`],
  [`border_radius_${side}`, `border-${corner}-radius`],
]);

export const Border = application('Border', {
  field_names: with_defaults({
    ...border,
    four_border_style: false,
    ...Object.fromEntries(border_of_sides),
  }),
  transition_properties: {
    border_width: 'border-width',
    border_color: 'border-color',
    border_radius: 'border-radius',
    ...Object.fromEntries(transitions_of_sides),
  },
});

export const Background = application('Background', {
  field_names: with_defaults({
    background_style: 'none',
    bgcolor: '#FFFFFF',
    background_color_if_empty_image: 'rgba(255, 255, 255, 0.0)',
    background_image: undefined,
    background_size_cover: undefined,
    center_background: undefined,
    crop_responsive: undefined,
    repeat_background_vertical: undefined,
    repeat_background_horizontal: undefined,
    background_gradient_style: 'linear',
    background_gradient_from: '#FFFFFF',
    background_gradient_mid: undefined,
    background_gradient_to: '#AAAAAA',
    background_gradient_direction: 'top',
    background_gradient_custom_angle: 45,
    background_radial_gradient_xpos: 10,
    background_radial_gradient_ypos: 10,
    background_radial_gradient_size: 'farthest-corner',
    background_radial_gradient_shape: 'ellipse',
  }),
  transition_properties: { background_style: 'background' },
});

export const BoxShadow = application('BoxShadow', {
  no_solid_support: true,
  field_names: with_defaults({
    boxshadow_style: 'none',
    boxshadow_horizontal: 2,
    boxshadow_vertical: 2,
    boxshadow_blur: 4,
    boxshadow_color: '#AAAAAA',
    boxshadow_spread: 0,
    // Of mobile views, which know levels instead of free shadows.
    boxshadow_enable: false,
    elevation_level: 'none',
  }),
  transition_properties: { boxshadow_style: 'box-shadow' },
});

/** Paints a described gradient, not an element's properties. */
export const SimpleGradient = application('SimpleGradient', { field_names: {} });
