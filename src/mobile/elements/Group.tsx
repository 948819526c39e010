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
  ElementView({ instance, look, children: in_container(instance, children) });
