/** @jsxImportSource solid-js */
import { createEffect, type JSX } from 'solid-js';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { read_field, run_text_field, show_placeholder } from '@/web/elements/inputs/text_field';
import { format_to_type } from '@/web/inputs';
import { character_limit } from '../shared/inputs';
import { onAfterMount } from './autorun_hooks';
import { createElement, type ElementProps } from './createElement';
import { defaultEventHandlers, enterHandler, inputChangeKeyupHandlers } from './event_handlers';
import { ComponentProperty } from './properties';
import { placedStyling } from './styling';

interface Properties extends ElementProps {
  /**
   * An input type as the content format gives it; number is turned into something else when the
   * field is drawn.
   */
  type: string;
  placeholder?: string;
  maxlength?: number;
  disabled?: boolean;
  needsMetaKey?: boolean;
}

/** A field of one line, whose content format says what may be typed and how it is shown. */
function InputComponent(props: Properties): JSX.Element {
  const { instance } = props;
  // Runs while the component is being set up, so the effect and the mount hook made in it end
  // together with the component. The handlers for typing and Enter are attached in a running app
  // only. They take functions, so the field's value and needsMetaKey are read when something
  // happens and not at setup.
  const ref = (field: HTMLInputElement) => {
    props.ref(field);
    defaultEventHandlers(field, () => instance);
    if (instance.run_mode()) {
      inputChangeKeyupHandlers(field, () => [instance, () => read_field(instance, field)]);
      enterHandler(field, () => [instance, !!props.needsMetaKey]);
    }
    createEffect(() => show_placeholder(field, props.placeholder ?? ''));
    onAfterMount(() => run_text_field(instance, field));
  };
  // Browsers treat the unknown type 'input' as plain text. So a number can be shown with its
  // formatting and maxlength holds, neither of which a real number field allows, while inputmode
  // still brings up the decimal keyboard. 'new-password' asks the browser not to fill in a saved
  // password.
  return (
    <input
      id={props.id}
      ref={ref}
      style={props.style}
      classList={props.classList}
      type={props.type === 'number' ? 'input' : props.type}
      inputmode={props.type === 'number' ? 'decimal' : undefined}
      autocomplete={props.type === 'password' ? 'new-password' : undefined}
      readonly={!instance.run_mode()}
      maxlength={props.maxlength}
      disabled={!!props.disabled}
    />
  );
}

/**
 * A property that follows the element's value of the same name, with no options.
 */
const property = (name: string) =>
  new ComponentProperty((instance) => evaluate_property(instance, name));

/**
 * The type comes from a static property, yet is marked alwaysDynamic and noWaitVisible, unlike the
 * other properties here.
 */
export default createElement(InputComponent, undefined, (element) => ({
  properties: {
    type: new ComponentProperty(
      (instance) => format_to_type(instance.get_static_property('content_format')),
      { alwaysDynamic: true, noWaitVisible: true },
    ),
    placeholder: property('placeholder'),
    maxlength: new ComponentProperty((instance) => character_limit(instance)),
    disabled: property('disabled'),
    needsMetaKey: property('not_submit_on_enter'),
  },
  styles: placedStyling(element),
}));
