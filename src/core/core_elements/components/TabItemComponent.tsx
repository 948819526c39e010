/** @jsxImportSource solid-js */
import type { JSX } from 'solid-js';
import { ButtonInternals, type ButtonProperties, buttonProperties } from './ButtonInternals';
import { createElement } from './createElement';
import { placedStyling } from './styling';

/** In the editor: one tab. */
const TabItemComponent = (props: ButtonProperties): JSX.Element => (
  <button
    type="button"
    id={props.id}
    ref={props.ref}
    style={{ border: 'none', ...props.style }}
    classList={{ 'flex-aligned-button': props.buttonType !== 'label', ...props.classList }}
  >
    <ButtonInternals {...props} />
  </button>
);

/**
 * Properties and styles come from the same call, so they describe the same button. In the markup,
 * 'none' stands before the spread of props.style, so a border among these styles replaces it. A
 * button of type 'label' goes without the flex alignment class.
 */
export default createElement(TabItemComponent, undefined, (element) => {
  const { properties, styles } = buttonProperties(element);
  return { properties, styles: [...styles, ...placedStyling(element)] };
});
