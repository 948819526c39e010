/** @jsxImportSource solid-js */
import type { JSX } from 'solid-js';
import type { ElementInstance } from '@/core/element_instance';
import { LAYOUT_PROPERTIES } from '@/core/layout_css';
import { with_dashes } from './css_text';
import { containerLayoutStyling } from './layout_styling';
import { OptimizedShow } from './OptimizedShow';
import { ComponentProperty, ComponentStyle } from './properties';

const CONTAINER = 'kestro-r-container';
const WRAPPER = `${CONTAINER}-wrapper`;
/**
 * Serves both as the selector of a style and as the key under which ChildWrapper finds that style
 * in childStyles, so both places must use this constant.
 */
const WRAPPED = `> .${CONTAINER}`;

/**
 * Without a layout, or with one that has no entry or no classes, only the container class is left.
 */
function layout_classes({ element }: ElementInstance): string {
  const { classes = '' } = LAYOUT_PROPERTIES[element.container_layout() ?? ''] ?? {};
  return `${CONTAINER} ${classes}`;
}

/**
 * Such elements get no layout classes on their own node while they are edited. With a wrapper this
 * isn't asked.
 */
const draws_itself_in_editor = (instance: ElementInstance) =>
  instance.edit_mode() && instance.element.use_legacy_in_editor();

/**
 * The classes that lay out the children: on the element's own node, or on a box inside it that holds
 * them.
 */
export const containerProperties = (
  shouldAddWrapper: boolean,
): Record<string, ComponentProperty<string>> =>
  shouldAddWrapper
    ? {
        containerClass: new ComponentProperty(() => WRAPPER, { fallback: '', noWaitVisible: true }),
        wrappedClass: new ComponentProperty(layout_classes, { noWaitVisible: true }),
      }
    : {
        containerClass: new ComponentProperty(
          (instance) => (draws_itself_in_editor(instance) ? '' : layout_classes(instance)),
          { fallback: '', noWaitVisible: true },
        ),
      };

/**
 * Must get the same flag as containerProperties, or the classes would land on one node and the
 * layout styles on another. With no selector the styles go to the element's own node.
 */
export const containerStyling = (shouldAddWrapper: boolean): ComponentStyle[] => [
  new ComponentStyle((instance) => with_dashes(containerLayoutStyling(instance)), {
    selector: shouldAddWrapper ? WRAPPED : undefined,
  }),
];

export interface ContainerProperties {
  instance: ElementInstance;
  shouldAddWrapper?: boolean;
  containerClass?: string;
  wrappedClass?: string;
  childStyles: Record<string, JSX.CSSProperties | undefined>;
  children?: JSX.Element;
}

/** The children of a container, in a box of their own where it has one. */
export function ChildWrapper(props: ContainerProperties): JSX.Element {
  // Without a box the children are passed through as they are, and neither wrappedClass nor the
  // child styles are used.
  return (
    <OptimizedShow
      when={props.shouldAddWrapper}
      fallback={props.children}
      isStatic={props.instance.run_mode()}
    >
      <div class={props.wrappedClass ?? ''} style={props.childStyles[WRAPPED]}>
        {props.children}
      </div>
    </OptimizedShow>
  );
}
