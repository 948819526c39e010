/** @jsxImportSource solid-js */
import type { JSX, ParentProps } from 'solid-js';
import { Portal } from 'solid-js/web';
import { BODY_PORTAL } from './body_portal_class';

/** Draws its children in the document's body, each time in a box of their own. */
export const BodyPortal = (props: ParentProps): JSX.Element => (
  <Portal ref={(box: HTMLDivElement) => box.classList.add(BODY_PORTAL)}>{props.children}</Portal>
);
