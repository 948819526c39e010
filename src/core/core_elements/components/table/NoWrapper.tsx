/** @jsxImportSource solid-js */
import type { JSX } from 'solid-js';

/** Stands where the editor's canvas puts a wrapper around the parts of a table. */
export const NoWrapper = (props: {
  style?: JSX.CSSProperties;
  children?: JSX.Element;
}): JSX.Element => <>{props.children}</>;
