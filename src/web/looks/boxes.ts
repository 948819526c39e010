/*
 * Turns an element's properties into the look of its box: opacity, rotation, padding, shadow and
 * tooltip. What is plain CSS is computed from the values and handed to `writes`, where an empty
 * text takes back an earlier value. The shadow goes through the outline stack instead, and the
 * tooltip is an attribute. The two paddings share the work by the element's version, so that for
 * any instance just one of them gives CSS.
 */
import { PADDING_VERSION } from '@/constants/elements';
import type { ApplyDirectly } from '@/core/core_elements/core_elements_utilities/web_layer';
import type { ElementInstance } from '@/core/element_instance';
import { add_outline, remove_outline } from '@/core/property_applications/outline_stack';
import { OutlinePriority, shadow_of_level } from '@/core/property_applications/shadows';
import { type Css, in_pixels, writes } from './style';

/** In percent. */
export const Opacity = writes(({ opacity }) => ({
  opacity: (opacity ?? 100) === 100 ? '' : opacity / 100,
}));

/**
 * An angle of 0 gives the empty text, so turning an element back leaves no `transform` on it.
 */
export const Rotation = writes(({ rotation_angle }) => ({
  transform: rotation_angle ? `rotate(${rotation_angle}deg)` : '',
}));

const sides = ['top', 'right', 'bottom', 'left'] as const;

/** Until paddings had four sides, one value held for both opposite ones. */
const is_older = (instance: ElementInstance | undefined): boolean =>
  !!instance && instance.element.element_version(true) < PADDING_VERSION;

/**
 * A padding of 0 is written as the empty text, not as `0px`.
 */
const padding = (value: unknown): string => (value ? in_pixels(value) : '');

/**
 * Without an instance the element counts as a newer one, so the four separate values are used.
 */
export const PaddingFields = writes((values, instance) =>
  is_older(instance)
    ? {}
    : Object.fromEntries(
        sides.map((side) => [`padding-${side}`, padding(values[`padding_${side}`])]),
      ),
);

export const Padding = writes(({ padding_horizontal, padding_vertical }, instance): Css => {
  if (!is_older(instance)) return {};
  return {
    'padding-top': padding(padding_vertical),
    'padding-right': padding(padding_horizontal),
    'padding-bottom': padding(padding_vertical),
    'padding-left': padding(padding_horizontal),
  };
});

/**
 * On the web a missing style counts as a shadow: just 'none' turns it off. On mobile the switch
 * `boxshadow_enable` decides.
 */
export const BoxShadow: ApplyDirectly = (values, canvas, instance) => {
  const is_mobile = !!instance?.element.root_is_mobile();
  const has_shadow = is_mobile ? values.boxshadow_enable : values.boxshadow_style !== 'none';
  if (!has_shadow) {
    // At the first time there is no earlier outline to take away.
    if (!values._first_time) remove_outline(canvas, 'default');
    return;
  }
  // The prefixed property wins over the bare one. A `boxshadow_blur` of 0 is kept, since `??`
  // passes over null and undefined alone.
  const own = (name: string) => values[`boxshadow_${name}`] ?? values[name];
  const free = {
    horizontal: own('horizontal') ?? 0,
    vertical: own('vertical') ?? 0,
    blur: own('blur') ?? 0,
    spread: own('spread') ?? 0,
  };
  const inset = (values.boxshadow_style ?? values.inset) === 'inset' && !is_mobile;
  add_outline(canvas, 'default', OutlinePriority.Lowest, {
    ...(is_mobile ? shadow_of_level(values.elevation_level) : free),
    color: own('color'),
    inset: inset ? 'inset' : '',
  });
};

export const NoSelect: ApplyDirectly = (_values, canvas) => {
  canvas.css('user-select', 'none');
};

/**
 * An emptied tooltip must be written as well, or the old title would stay. Just the first time can
 * skip it.
 */
export const ToolTip: ApplyDirectly = ({ tooltip, _first_time }, canvas) => {
  if (tooltip || !_first_time) canvas.attr('title', tooltip || null);
};
