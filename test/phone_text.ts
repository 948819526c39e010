import type { Drawn } from './phone_layout.ts';

/** All that a drawn view says. */
export const text_of = ({ props, children }: Drawn): string =>
  props.text ?? children.map(text_of).join('');
