import type { PropertyValues } from '@/core/core_elements/core_elements_utilities/web_layer';
import { type Css, in_pixels, writes } from './style';

/** Each side with the corner that its roundness rounds. */
const sides = [
  ['top', 'top-left'],
  ['right', 'top-right'],
  ['bottom', 'bottom-right'],
  ['left', 'bottom-left'],
] as const;

/** Of the whole border, or of one side: then `suffix` ends the names of the properties. */
function border_css(values: PropertyValues, suffix: string, name: string): Css {
  const style = values[`border_style${suffix}`];
  if (!style || style === 'none') return { [`${name}-style`]: '' };
  return {
    [`${name}-width`]: in_pixels(values[`border_width${suffix}`]),
    [`${name}-style`]: style,
    [`${name}-color`]: values[`border_color${suffix}`] ?? '',
  };
}

const radius = (value: unknown): string => (value ? in_pixels(value) : '');

/** How the corners are rounded. With four sides each rounds the corner where it begins, clockwise. */
export const corners_css = (values: PropertyValues): Css =>
  values.four_border_style
    ? Object.fromEntries(
        sides.map(([side, corner]) => [
          `border-${corner}-radius`,
          radius(values[`border_roundness_${side}`]),
        ]),
      )
    : { 'border-radius': radius(values.border_roundness) };

export const corner_properties = [
  'four_border_style',
  'border_roundness',
  ...sides.map(([side]) => `border_roundness_${side}`),
];

export const Border = writes((values, instance) => {
  if (instance?.element.no_border()) return {};
  if (!values.four_border_style) {
    return { ...border_css(values, '', 'border'), ...corners_css(values) };
  }
  const css = corners_css(values);
  for (const [side] of sides) Object.assign(css, border_css(values, `_${side}`, `border-${side}`));
  return css;
});
