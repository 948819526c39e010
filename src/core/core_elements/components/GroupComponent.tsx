/*
 * Makes the plain container element out of ContainerBox, adding only a rule for overflow to the
 * shared container and placement styles.
 */
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { ContainerBox } from './ContainerBox';
import { containerProperties, containerStyling } from './container_wrappers';
import { createElement } from './createElement';
import { ComponentStyle } from './properties';
import { placedStyling } from './styling';

const overflow = new ComponentStyle((instance) => {
  // Comes first, so that a collapsing group clips its content even if it is otherwise set to
  // overflow.
  if (instance.state('collapsing')) return { overflow: 'hidden' };
  if (!evaluate_property(instance, 'overflow_scroll')) return { overflow: 'visible' };
  // A scrolling group scrolls vertically only in a running app; in the editor it just clips.
  return { overflow: instance.run_mode() ? 'hidden auto' : 'hidden' };
});

export default createElement(
  ContainerBox,
  (element) => ({ shouldAddWrapper: element.should_add_extra_wrapper() }),
  (element, { shouldAddWrapper }) => ({
    properties: containerProperties(shouldAddWrapper),
    styles: [overflow, ...containerStyling(shouldAddWrapper), ...placedStyling(element)],
  }),
);
