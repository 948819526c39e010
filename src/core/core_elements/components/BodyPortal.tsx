/** @jsxImportSource solid-js */
import type { JSX, ParentProps } from 'solid-js';
import { Portal } from 'solid-js/web';

/** Draws its children in the document's body, each time in a box of their own. */
export const BodyPortal = (props: ParentProps): JSX.Element => <Portal>{props.children}</Portal>;
