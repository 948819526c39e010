import type { NativeComponent } from '../nativeComponentRegistry';
import { ButtonElement } from './Button';

/** A button in an app bar, whose bar has it drawn as it wants. */
export const AppBarButtonElement: NativeComponent = ({ instance }) => (
  <ButtonElement instance={instance} />
);
AppBarButtonElement.looks = ButtonElement.looks;
