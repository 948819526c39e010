/** @jsxImportSource solid-js */
import type { JSX } from 'solid-js';
import { get_svg_symbol_url, type Icon } from '@/constants/icon_sets';
import './IconItemComponent.css';

/** One icon of an icon set, as large as the box around it and in the colour of its text. */
export const IconItemComponent = (props: { icon?: Icon }): JSX.Element => (
  <svg data-icon-set={props.icon?.set} viewBox="0 0 32 32" aria-hidden="true">
    <use width="32" height="32" href={props.icon ? get_svg_symbol_url(props.icon) : ''} />
  </svg>
);
export default IconItemComponent;
