/** @jsxImportSource solid-js */
import { createEffect, type JSX, onCleanup, onMount, useContext } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { SAFE_AREA_BOTTOM, SAFE_AREA_TOP } from '@/constants/mobile';
import { AT_ROOT } from '@/constants/stylesheet';
import { announce_page_events } from '@/core/core_events/announce_page_events';
import type { ElementInstance } from '@/core/element_instance';
import { editor_lib } from '@/editor/host';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is_debug_mode } from '@/u/shared/run_environment';
import { offer_token_fonts } from '@/web/fonts';
import { getOverlayInsets } from '../shared/overlay_insets';
import { createAutorun, follow } from './autorun_hooks';
import {
  ChildWrapper,
  type ContainerProperties,
  containerProperties,
  containerStyling,
} from './container_wrappers';
import { createElement, type ElementProps } from './createElement';
import { followDocumentStyle } from './document_style';
import { EditorContext } from './EditorContext';
import {
  type Backdrop,
  BehindPage,
  backdropBackgroundData,
  backdropStyling,
  createBackdropPicture,
} from './PageBackdrop';
import { ComponentProperty, ComponentStyle } from './properties';
import { basicStyling, tokenStyling } from './styling';

/**
 * Serves as selector and as key: body_style writes its styles under it, and PageComponent reads
 * them from childStyles with it.
 */
const BODY = `${AT_ROOT} body`;

interface Properties extends ElementProps, ContainerProperties {
  instance: ElementProps['instance'];
  childStyles: ElementProps['childStyles'];
  title?: string;
  backdropBackgroundData: Backdrop;
}

/** The root of a page. It fills the window, and has a say in the styles of the document around it. */
function PageComponent(props: Properties): JSX.Element {
  const { instance } = props;
  const { documentElement, body } = document;
  const is_running = instance.run_mode();
  // What announce_page_events gives back is called when the page is taken away, so a page that
  // follows announces nothing twice.
  if (is_running) onMount(() => onCleanup(announce_page_events(instance)));
  // An empty title leaves the document's title as it was.
  createEffect(() => {
    if (is_running && props.title) document.title = props.title;
  });
  if (instance.edit_mode()) createAutorun(offer_token_fonts);
  // The html and body nodes lie outside what this component draws, so their styles are handed over
  // separately. They are given as functions, so that they are read where they are followed and not
  // just once here.
  followDocumentStyle(documentElement, () => props.childStyles[AT_ROOT]);
  followDocumentStyle(body, () => props.childStyles[BODY]);
  const picture = createBackdropPicture(props);
  // Spread last into the page's style, so that its height or padding replaces what the element's
  // own styles say under the same name.
  const room = follow(() => room_at_edges(instance), {});
  // Comes from the editor's context. Without that context nothing is drawn in its place.
  const FixedElements = useContext(EditorContext)?.pageFixedElements;
  return (
    <>
      <div
        id={props.id}
        ref={props.ref}
        style={{ ...props.style, ...picture(), ...room() }}
        classList={{
          ...props.classList,
          [props.containerClass ?? '']: true,
          'main-page': true,
          'page-element': instance.edit_mode(),
        }}
      >
        <ChildWrapper {...props} />
        {FixedElements && <Dynamic component={FixedElements} instance={instance} />}
      </div>
      {is_running && <BehindPage {...props} />}
    </>
  );
}

/** In pixels, below the page for the debugger. */
const FOR_DEBUGGER = 300;

/** What else lies over the page's edges. */
function room_at_edges(instance: ElementInstance): JSX.CSSProperties {
  const { element } = instance;
  if (instance.run_mode()) {
    if (!is_debug_mode()) return {};
    // A page of fixed layout has a height of its own, which is made larger: 1000 pixels become
    // 1300. Any other grows with its content and gets padding instead.
    return element.container_layout() === 'fixed'
      ? { height: `${element.get_height() + FOR_DEBUGGER}px` }
      : { 'padding-bottom': `${FOR_DEBUGGER}px` };
  }
  if (!instance.edit_mode() || !element.root_is_mobile()) return {};
  // What an overlay covers goes before what the device covers. A top of 40 gives 40px whatever the
  // setting says; a top of 0 gives SAFE_AREA_TOP if show_safe_area is exactly true, and 0px
  // otherwise.
  const { top, bottom } = getOverlayInsets(element);
  const keeps_free = evaluate_property(instance, 'show_safe_area') === true;
  const of_device = (inset: number) => (keeps_free ? inset : 0);
  return {
    'padding-top': `${top || of_device(SAFE_AREA_TOP)}px`,
    'padding-bottom': `${bottom || of_device(SAFE_AREA_BOTTOM)}px`,
  };
}

const is_column = ({ element }: ElementInstance) => element.container_layout() === 'column';

const page_box = new ComponentStyle(
  (instance) => {
    const { element } = instance;
    const root = element.root();
    const limits = root?.root_limits();
    // In both modes the width comes after the limits, so a width among them would be replaced.
    // Here it is the one of the editor's design tab.
    if (!instance.run_mode()) return { ...limits, width: editor_lib().design_tab.root_width() };
    // The 100% in the minimum needs a parent with a height, which is why body_style gives the body
    // one. With a root minimum of 600 in a body 900 high, the page is at least 900 high.
    return {
      ...limits,
      width: element.container_layout() === 'fixed' ? element.get_width() : '100%',
      'min-height': `max(${root?.root_min_height() ?? 0}px, 100%)`,
      'margin-left': 'auto',
      'margin-right': 'auto',
      position: 'relative',
      'z-index': 2,
      ...(is_column(instance) && { height: 'max-content', 'flex-shrink': 0 }),
    };
  },
  { noWaitVisible: true, outerPositioning: true },
);

const body_style = new ComponentStyle(
  (instance) => {
    if (!instance.run_mode()) return {};
    // The body becomes a flex column only if the page is a column itself. The page_box style then
    // sets flex-shrink to 0, since a page longer than the body would otherwise be pressed together
    // to fit it.
    const column = { display: 'flex', 'flex-direction': 'column' };
    return { height: '100%', ...(is_column(instance) && column) };
  },
  { noWaitVisible: true, selector: BODY },
);

/**
 * The properties and the styles must agree on whether there is a wrapper, so it is decided in one
 * place and handed to both.
 */
export default createElement(
  PageComponent,
  (element) => ({ shouldAddWrapper: element.should_add_extra_wrapper() }),
  (element, { shouldAddWrapper }) => ({
    properties: {
      title: new ComponentProperty((instance) => evaluate_property(instance, 'title'), {
        mayContainDynamic: true,
      }),
      backdropBackgroundData,
      ...containerProperties(shouldAddWrapper),
    },
    styles: [
      backdropStyling,
      page_box,
      body_style,
      tokenStyling(),
      ...containerStyling(shouldAddWrapper),
      ...basicStyling(element),
    ],
  }),
);
