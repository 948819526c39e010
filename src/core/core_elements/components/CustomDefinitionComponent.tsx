/** @jsxImportSource solid-js */
import type { JSX } from 'solid-js';
import { AT_ROOT } from '@/constants/stylesheet';
import { editor_lib } from '@/editor/host';
import {
  ChildWrapper,
  type ContainerProperties,
  containerProperties,
  containerStyling,
} from './container_wrappers';
import { createElement, type ElementProps } from './createElement';
import { followDocumentStyle } from './document_style';
import { ComponentStyle } from './properties';
import { basicStyling, tokenStyling } from './styling';

/** The root of a reusable element, which stands by itself in the editor alone. */
function CustomDefinitionComponent(props: ElementProps & ContainerProperties): JSX.Element {
  // Styles for the document's root cannot sit on this component's own node, so they are put on the
  // html element. They are handed over as a function, so that childStyles is read anew rather than
  // fixed at setup.
  followDocumentStyle(document.documentElement, () => props.childStyles[AT_ROOT]);
  return (
    <div
      id={props.id}
      ref={props.ref}
      style={props.style}
      classList={{
        ...props.classList,
        [props.containerClass ?? '']: true,
        'page-element': props.instance.edit_mode(),
      }}
    >
      <ChildWrapper {...props} />
    </div>
  );
}

const root_box = new ComponentStyle(
  ({ element }) => {
    // Without a root the spread adds nothing and only the width remains. The width comes last and
    // so wins over any width among the limits.
    const root = element.root();
    return {
      ...root?.root_limits(),
      width: editor_lib().design_tab.root_width(),
    };
  },
  { noWaitVisible: true, outerPositioning: true },
);

/**
 * The need for an extra wrapper is worked out once and given to both the properties and the
 * styles, which have to agree on whether the wrapper exists.
 */
export default createElement(
  CustomDefinitionComponent,
  (element) => ({ shouldAddWrapper: element.should_add_extra_wrapper() }),
  (element, { shouldAddWrapper }) => ({
    properties: containerProperties(shouldAddWrapper),
    styles: [
      root_box,
      tokenStyling(),
      ...containerStyling(shouldAddWrapper),
      ...basicStyling(element),
    ],
  }),
);
