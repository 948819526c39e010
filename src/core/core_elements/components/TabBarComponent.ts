/*
 * Gives the shared ContainerBox the styles of a tab bar by way of createElement, with no markup of
 * its own. The container's properties and its styling are both asked for with false, and the two
 * flags have to agree. Three styles then follow the shared ones: a bottom padding enlarged by the
 * safe area, a height that leaves room for the vertical margins, and the size limits together with
 * the margins themselves. Paddings and margins are read through one helper, so the height
 * subtracts the same numbers that the margins use.
 */
import { SAFE_AREA_BOTTOM } from '@/constants/mobile';
import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import * as sizes from '@/lang/evaluation/element_props';
import { ContainerBox } from './ContainerBox';
import { containerProperties, containerStyling } from './container_wrappers';
import { createElement } from './createElement';
import { ComponentStyle } from './properties';
import { basicStyling } from './styling';

/**
 * A missing property counts as 0, which keeps the sums below from turning into NaN.
 */
const pixels = (instance: ElementInstance, name: string): number =>
  evaluate_property(instance, name) ?? 0;

/** The device keeps a strip free below it. */
const safe_area = new ComponentStyle((instance) => ({
  'padding-bottom': `${pixels(instance, 'padding_bottom') + SAFE_AREA_BOTTOM}px`,
}));

const height = new ComponentStyle(
  (instance) => {
    // CSS adds margins outside a height of 100%, so they are subtracted first: margins of 8 and 12
    // give 'calc(100% - 20px)', and the bar ends where its parent does. A bar that fits its
    // content needs no such correction.
    const around = pixels(instance, 'margin_top') + pixels(instance, 'margin_bottom');
    return { height: instance.element.fit_height() ? 'max-content' : `calc(100% - ${around}px)` };
  },
  { noWaitVisible: true },
);

/**
 * The limits come ready as CSS values, whereas each margin is a number that gets its unit here;
 * one that isn't set becomes '0px'.
 */
const limits = new ComponentStyle(
  (instance) => ({
    'min-height': sizes.min_height_css(instance),
    'max-height': sizes.max_height_css(instance),
    'min-width': sizes.min_width_css(instance),
    'max-width': sizes.max_width_css(instance),
    ...Object.fromEntries(
      ['left', 'right', 'top', 'bottom'].map((side) => [
        `margin-${side}`,
        `${pixels(instance, `margin_${side}`)}px`,
      ]),
    ),
  }),
  { noWaitVisible: true, outerPositioning: true },
);

/** In the editor: the tabs at the bottom of a phone's view. */
export default createElement(ContainerBox, undefined, (element) => ({
  properties: containerProperties(false),
  styles: [...basicStyling(element), ...containerStyling(false), safe_area, height, limits],
}));
