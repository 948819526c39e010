import { evaluate_property } from '@/lang/evaluation/element_eval';
import { ComponentStyle } from './properties';

const NONE = {
  '-webkit-touch-callout': 'none',
  '-webkit-user-select': 'none',
  'user-select': 'none',
};

/** Who presses what has no box of its own doesn't mean to mark its text. */
export const no_selection = new ComponentStyle((instance) =>
  evaluate_property(instance, 'background_style') === 'none' ? NONE : {},
);
