/** @jsxImportSource solid-js */
import type { JSX } from 'solid-js';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { createElement, type ElementProps } from './createElement';
import { ComponentProperty, ComponentStyle } from './properties';
import { placedStyling } from './styling';

/** A text as it stands. */
const TextComponent = (props: ElementProps & { text: string }): JSX.Element => (
  <div id={props.id} ref={props.ref} style={props.style} classList={props.classList}>
    {props.text}
  </div>
);

const keeps_spaces = new ComponentStyle(() => ({ 'white-space': 'pre-wrap' }));

export default createElement(TextComponent, undefined, (element) => ({
  properties: {
    text: new ComponentProperty((instance) => evaluate_property(instance, 'text'), {
      fallback: '',
    }),
  },
  styles: [keeps_spaces, ...placedStyling(element)],
}));
