/*
 * Draws a text field of several lines by handing the instance to the shared input element with
 * `multiline` set, and takes over its looks.
 */
import type { NativeComponent } from '../nativeComponentRegistry';
import { GenericInputElement, input_looks } from './GenericInput';

export const MultiLineInputElement: NativeComponent = ({ instance }) => (
  <GenericInputElement instance={instance} multiline />
);
MultiLineInputElement.looks = input_looks;
