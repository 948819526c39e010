/** @jsxImportSource solid-js */
import type { JSX } from 'solid-js';
import { ButtonInternals, type ButtonProperties, buttonProperties } from './ButtonInternals';
import { createElement } from './createElement';
import { placedStyling } from './styling';

/** In the editor: a button of a phone's app bar. */
function AppBarButtonComponent(props: ButtonProperties): JSX.Element {
  // The value itself becomes a class of the button, so 'leading' gives the class leading. It is
  // read once while the component is set up, and a later change does not reach the class list.
  const side: string = props.instance.get_static_property('app_bar_button_type');
  return (
    <button
      type="button"
      id={props.id}
      ref={props.ref}
      style={props.style}
      classList={{
        ...props.classList,
        'flex-aligned-button': props.buttonType !== 'label',
        [side]: true,
      }}
    >
      <ButtonInternals {...props} />
    </button>
  );
}

export default createElement(AppBarButtonComponent, undefined, (element) => {
  // No forced type is passed, so the author's button_type decides and an unset one counts as
  // 'label'.
  const { properties, styles } = buttonProperties(element);
  return { properties, styles: [...styles, ...placedStyling(element)] };
});
