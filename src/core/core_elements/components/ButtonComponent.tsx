/** @jsxImportSource solid-js */
import type { JSX } from 'solid-js';
import { NEW_BUTTON_VERSION } from '@/constants/elements';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';
import {
  ButtonInternals,
  type ButtonProperties,
  type ButtonType,
  buttonProperties,
} from './ButtonInternals';
import { createElement } from './createElement';
import { defaultEventHandlers } from './event_handlers';
import { placedStyling } from './styling';
import { transition_text } from './transitions';

function ButtonComponent(props: ButtonProperties): JSX.Element {
  // Serves only as the spoken label of a button that shows nothing but an icon. An empty name
  // gives way to the button's text; the other types carry their text in view and need no label.
  const name = props.instance.element.json.text('name');
  const ref = (node: HTMLElement) => {
    props.ref(node);
    defaultEventHandlers(node, () => props.instance);
  };
  return (
    <button
      type="button"
      aria-label={props.buttonType === 'icon' ? name || props.text : undefined}
      id={props.id}
      ref={ref}
      style={props.style}
      classList={{ ...props.classList, 'flex-aligned-button': props.buttonType !== 'label' }}
    >
      <ButtonInternals {...props} />
    </button>
  );
}

/** Buttons of earlier apps had no icon. While one is edited it shows what its author chooses. */
function forced_type(element: GenericElement): ButtonType | undefined {
  // Tested before everything else, so an element under styles. has both icon and label even in
  // edit mode or on a phone's view.
  if (element.path().startsWith('styles.')) return 'label_icon';
  const lib = or_throw();
  // Undefined means that nothing is forced: buttonProperties then reads the author's button_type.
  if (element.root_is_mobile() || lib.is_edit_mode() || lib.appname() === 'test_app') {
    return undefined;
  }
  // The comparison is strict, so a button of exactly NEW_BUTTON_VERSION already follows its
  // author, and only older ones are held to 'label'.
  return element.element_version() < NEW_BUTTON_VERSION ? 'label' : undefined;
}

/**
 * Maps each property of the author to the CSS properties it drives. One icon_size moves both width
 * and height, which must match what icon_box in ButtonInternals sets from it.
 */
const moved_with_icon = { icon_size: ['width', 'height'], icon_color: 'color' };

export default createElement(
  ButtonComponent,
  (element) => ({ icon_transition_style: transition_text(element, moved_with_icon) }),
  (element) => {
    // The same forced type goes into the property and into the arrangement styles, so what is
    // drawn and how it is laid out agree.
    const { properties, styles } = buttonProperties(element, forced_type(element));
    return { properties, styles: [...placedStyling(element), ...styles] };
  },
);
