/*
 * Frames a web page in the element's own look. The address and the zoom setting are worked out
 * from the instance together, then handed as props to the component that holds the page, inside
 * the view that draws the background and border.
 */
import { getLinkedPage } from '@/core/core_elements/shared/links';
import type { ElementInstance } from '@/core/element_instance';
import { opacity_style, rotation_style, shadow_style } from '@/native/style_hooks';
import { useLook } from '../hooks/look';
import type { NativeComponent } from '../nativeComponentRegistry';
import { useRoomForKeyboard } from '../scopes/KeyboardContext';
import { background_style } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { ElementView, element_look } from '../styles/element_look';
import { placement_style } from '../styles/layoutHooks';
import { read } from '../styles/rules';
import { WebViewImpl } from './WebViewImpl';

const look = element_look(
  background_style,
  border_style,
  placement_style,
  opacity_style,
  rotation_style,
  shadow_style,
);

const get_page = (instance: ElementInstance) => ({
  href: getLinkedPage(instance),
  zoomDisabled: !!read(instance, 'zoom_disabled'),
});

/** Shows a page of the app's web version within a view. */
export const WebViewElement: NativeComponent = ({ instance }) => {
  useRoomForKeyboard();
  // As long as this has no value, the frame is drawn empty.
  const page = useLook(instance, get_page);
  return (
    <ElementView instance={instance} look={look}>
      {page && <WebViewImpl instance={instance} {...page} />}
    </ElementView>
  );
};
// These are the look and the getter the component draws with, so a change there belongs here too.
WebViewElement.looks = [look, get_page];
