/*
 * Draws a styled box with an AspectRatioHelper as its child. The styles are gathered into one
 * look; drawn_by_looks gets it along with a function that passes what was found for it to
 * draw_view.
 */
import { opacity_style, rotation_style, shadow_style } from '@/native/style_hooks';
import { drawn_by_looks } from '../drawn_by_looks';
import { background_style } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { draw_view, element_look } from '../styles/element_look';
import { placement_style } from '../styles/layoutHooks';
import type { StyleRule } from '../styles/rules';
import { AspectRatioHelper } from './AspectRatioHelper';

/** Clips what it shows, and lets its height follow a ratio. */
export const frame_style: StyleRule = {
  get: () => ({ overflow: 'hidden', flexDirection: 'row' }),
};

const look = element_look(
  frame_style,
  background_style,
  border_style,
  placement_style,
  opacity_style,
  rotation_style,
  shadow_style,
);

/**
 * `found` belongs to the look at the same position in the list before it.
 */
export const ShapeElement = drawn_by_looks([look], (instance, [found], _, key) =>
  draw_view(instance, found, { children: <AspectRatioHelper instance={instance} /> }, key),
);
