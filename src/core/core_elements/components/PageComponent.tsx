/** @jsxImportSource solid-js */
import { createEffect, type JSX, onCleanup } from 'solid-js';
import { AT_ROOT } from '@/constants/stylesheet';
import type { ElementInstance } from '@/core/element_instance';
import { Background } from '@/core/property_applications';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { background_css } from '@/web/looks/backgrounds';
import {
  ChildWrapper,
  type ContainerProperties,
  containerProperties,
  containerStyling,
} from './container_wrappers';
import { createElement, type ElementProps } from './createElement';
import { ComponentProperty, ComponentStyle } from './properties';
import { basicStyling, tokenStyling } from './styling';

const BODY = `${AT_ROOT} body`;

type Properties = ElementProps & ContainerProperties & { title?: string };

/** The root of a page. It fills the window, and has a say in the styles of the document around it. */
function PageComponent(props: Properties): JSX.Element {
  const { documentElement, body } = document;
  const is_running = props.instance.run_mode();
  createEffect(() => {
    if (is_running && props.title) document.title = props.title;
  });
  follow_style(documentElement, () => props.childStyles[AT_ROOT]);
  follow_style(body, () => props.childStyles[BODY]);
  return (
    <div
      id={props.id}
      ref={props.ref}
      style={props.style}
      classList={{ ...props.classList, [props.containerClass ?? '']: true, 'main-page': true }}
    >
      <ChildWrapper {...props} />
    </div>
  );
}

/** What stands around the page outlives it, and so loses what the page wrote there. */
function follow_style(
  { style }: HTMLElement,
  get_style: () => JSX.CSSProperties | undefined,
): void {
  createEffect(() => {
    const written = Object.entries(get_style() ?? {});
    for (const [name, value] of written) style.setProperty(name, `${value}`);
    onCleanup(() => {
      for (const [name] of written) style.removeProperty(name);
    });
  });
}

/** A page keeps its background apart, under names of their own. */
const backdrop = new ComponentStyle((instance) =>
  background_css(
    Object.fromEntries(
      Background.properties.map((name) => [name, evaluate_property(instance, `backdrop_${name}`)]),
    ),
  ),
);

const is_column = ({ element }: ElementInstance) => element.container_layout() === 'column';

const page_box = new ComponentStyle(
  (instance) => {
    const { element } = instance;
    const root = element.root();
    const least = { 'min-width': root?.root_min_width(), 'min-height': root?.root_min_height() };
    if (!instance.run_mode()) return { ...least, width: root?.default_width() };
    return {
      ...least,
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
    const column = { display: 'flex', 'flex-direction': 'column' };
    return { height: '100%', ...(is_column(instance) && column) };
  },
  { noWaitVisible: true, selector: BODY },
);

export default createElement(
  PageComponent,
  (element) => ({ shouldAddWrapper: element.should_add_extra_wrapper() }),
  (element, { shouldAddWrapper }) => ({
    properties: {
      title: new ComponentProperty((instance) => evaluate_property(instance, 'title'), {
        mayContainDynamic: true,
      }),
      ...containerProperties(shouldAddWrapper),
    },
    styles: [
      backdrop,
      page_box,
      body_style,
      tokenStyling(),
      ...containerStyling(shouldAddWrapper),
      ...basicStyling(element),
    ],
  }),
);
