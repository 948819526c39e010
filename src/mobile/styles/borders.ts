import type { ElementInstance } from '@/core/element_instance';
import { Border } from '@/core/property_applications/surfaces';
import { handleColor } from '../handleColor';
import { applyBorderTransitions } from './movements';
import { read, type Style, type StyleRule } from './rules';
import { useRule } from './transitions';

/** In the order in which sides are walked everywhere. */
export const SIDES = ['top', 'right', 'bottom', 'left'] as const;
export type Side = (typeof SIDES)[number];

/** The corner that a side's roundness rounds: the one where the side begins, clockwise. */
export const BORDER_TO_CORNER_MAPPING = {
  top: 'TopLeft',
  right: 'TopRight',
  bottom: 'BottomRight',
  left: 'BottomLeft',
} as const;

const SIDE_NAMES = { top: 'Top', right: 'Right', bottom: 'Bottom', left: 'Left' } as const;

const is_drawn = (style: unknown) => !!style && style !== 'none';

/** The border as a view takes it. */
export function getBorderStyle(instance: ElementInstance): Style {
  if (instance.element.no_border()) return { borderStyle: undefined };
  if (!read(instance, 'four_border_style')) {
    const style = read(instance, 'border_style');
    return {
      ...(is_drawn(style)
        ? {
            borderWidth: read(instance, 'border_width'),
            borderStyle: style,
            borderColor: handleColor(read(instance, 'border_color')),
          }
        : { borderWidth: 0 }),
      borderRadius: read(instance, 'border_roundness'),
    };
  }
  const border: Style = {};
  for (const side of SIDES) {
    const style = read(instance, `border_style_${side}`);
    const name = SIDE_NAMES[side];
    if (is_drawn(style)) {
      border[`border${name}Width`] = read(instance, `border_width_${side}`);
      border[`border${name}Color`] = handleColor(read(instance, `border_color_${side}`));
      // A view has one style for all its sides.
      border.borderStyle = style;
    } else border[`border${name}Width`] = 0;
    border[`border${BORDER_TO_CORNER_MAPPING[side]}Radius`] = read(
      instance,
      `border_roundness_${side}`,
    );
  }
  return border;
}

/** Of all sides and of each side, in the order that `applyBorderTransitions` counts on. */
const border_keys = ['width', 'color', 'radius'].map((aspect) => `border_${aspect}`);
const transition_keys = [
  ...border_keys,
  ...border_keys.flatMap((key) => SIDES.map((side) => `${key}_${side}`)),
];

export const border_style: StyleRule = {
  get: getBorderStyle,
  moves: {
    watched: () => Border.properties,
    keys: () => transition_keys,
    get apply() {
      return applyBorderTransitions;
    },
  },
};

export const useBorderStyle = (instance: ElementInstance): Style => useRule(instance, border_style);

/**
 * For a layer under the content of a view: it has the view's border, and lies over it, so that both
 * have the same inner box and the same corners.
 */
export function getBorderRadiusAdjustments(instance: ElementInstance): Style {
  const border = getBorderStyle(instance);
  const four = !!read(instance, 'four_border_style');
  const has_none = instance.element.no_border();
  for (const side of SIDES) {
    const end = four ? `_${side}` : '';
    const is_shown = !has_none && is_drawn(read(instance, `border_style${end}`));
    border[side] = is_shown ? -(read(instance, `border_width${end}`) ?? 0) : 0;
  }
  return border;
}
