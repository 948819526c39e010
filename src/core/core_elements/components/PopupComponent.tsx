/** @jsxImportSource solid-js */
import $ from 'jquery';
import { type JSX, onMount } from 'solid-js';
import { INITIAL_POPUP_TOP } from '@/constants/popup';
import { POPUP_ZINDEX } from '@/constants/runmode';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { popup_box, popup_layer, popup_limits } from '@/web/elements/popups';
import { follow_heights } from '@/web/elements/popups/placement';
import { BodyPortal } from './BodyPortal';
import { ContainerBox } from './ContainerBox';
import {
  type ContainerProperties,
  containerProperties,
  containerStyling,
} from './container_wrappers';
import { createElement, type ElementProps } from './createElement';
import { toClass } from './css_text';
import { acceptPosition, manual_position } from './manual_position';
import { ComponentStyle } from './properties';
import { basicStyling } from './styling';

/**
 * Also the key under which the component finds these styles in childStyles.
 */
const GREYOUT = '.greyout';

/** A container above the page, which it darkens. It waits for somebody to show it. */
function PopupComponent(props: ElementProps & ContainerProperties): JSX.Element {
  const { instance } = props;
  acceptPosition(instance);
  // While it is edited the greyout goes through BodyPortal; otherwise it is drawn just before the
  // popup's box.
  const is_edited = instance.edit_mode();
  // The node is put into the instance's state as a jQuery object and is hidden from the start, so
  // that nothing is darkened before the popup is shown.
  const greyout = (
    <div
      ref={(node) => instance.state('greyout', $(node).css('display', 'none'))}
      class={`greyout ${toClass(instance.element.ssr_key())}`}
      style={props.childStyles[GREYOUT]}
    />
  );
  // When run, the popup itself is hidden and fixed to the window, and its heights are followed
  // from then on. In the editor it isn't hidden, and its outer canvas is what gets the place. A
  // thumbnail gets neither.
  onMount(() => {
    const top = INITIAL_POPUP_TOP;
    if (instance.run_mode()) {
      instance.drawn_node?.css({ display: 'none', top, position: 'fixed' });
      follow_heights(instance);
    } else if (!instance.thumbnail_mode()) {
      instance.get_outer_canvas()?.css({ top, position: 'absolute' });
    }
  });
  return (
    <>
      {is_edited ? <BodyPortal>{greyout}</BodyPortal> : greyout}
      <ContainerBox {...props} />
    </>
  );
}

const behind = new ComponentStyle(
  (instance) => {
    // When run, the layer stays over the window however far the page is scrolled, and its z-index
    // is asked for this popup. Elsewhere it is always one below POPUP_ZINDEX.
    const runs = instance.run_mode();
    return {
      position: runs ? 'fixed' : 'absolute',
      top: 0,
      left: 0,
      width: '100%',
      height: '100%',
      'background-color': evaluate_property(instance, 'greyout_color'),
      'z-index': runs ? popup_layer(instance) : POPUP_ZINDEX - 1,
    };
  },
  { selector: GREYOUT },
);

export default createElement(
  PopupComponent,
  (element) => ({ shouldAddWrapper: element.should_add_extra_wrapper() }),
  (element, { shouldAddWrapper }) => ({
    properties: containerProperties(shouldAddWrapper),
    styles: [
      ...containerStyling(shouldAddWrapper),
      ...basicStyling(element),
      new ComponentStyle(popup_box, { noWaitVisible: true, outerPositioning: true }),
      new ComponentStyle(popup_limits, { outerPositioning: true }),
      manual_position,
      behind,
    ],
  }),
);
