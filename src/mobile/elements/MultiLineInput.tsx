import type { NativeComponent } from '../nativeComponentRegistry';
import { GenericInputElement } from './GenericInput';

export const MultiLineInputElement: NativeComponent = ({ instance }) => (
  <GenericInputElement instance={instance} multiline />
);
