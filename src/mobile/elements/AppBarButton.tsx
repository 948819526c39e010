/** A button in an app bar, whose bar has it drawn as it wants. */
export { ButtonElement as AppBarButtonElement } from './Button';
