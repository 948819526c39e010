import type { GenericElement } from '@/lang/elements/GenericElement';
import { opacity_style, padding_style, shadow_style } from '@/native/style_hooks';
import { container_style, in_container } from '../containerHandling';
import type { NativeComponent } from '../nativeComponentRegistry';
import { background_style } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { ElementView, element_look } from '../styles/element_look';
import { placement_style } from '../styles/layoutHooks';

const look = element_look(
  container_style,
  padding_style,
  background_style,
  border_style,
  placement_style,
  opacity_style,
  shadow_style,
);

// The view is called, not drawn: there are more groups than anything else.
export const GroupElement: NativeComponent = ({ instance, children }) =>
  ElementView({
    instance,
    look,
    ...(is_pressed(instance.element) && as_button(instance.element)),
    children: in_container(instance, children),
  });
GroupElement.looks = [look];

const is_pressed = (element: GenericElement): boolean =>
  element.get_related_workflows('ButtonClicked').length > 0;

/** Types that only show something. */
const shown = new Set(['Group', 'Icon', 'Image', 'Shape', 'Text']);

/** On a phone a view that is read out as one thing hides what it holds. */
const as_button = (element: GenericElement) =>
  ({ role: 'button', accessible: only_shows(element) }) as const;

const only_shows = (element: GenericElement): boolean =>
  element
    .elements()
    .to_array()
    .every(
      (child: GenericElement) => shown.has(child.type()) && !is_pressed(child) && only_shows(child),
    );
