/*
 * Sets the form made by factor_form into a view of its own, adding a bar whose back button goes to
 * the previous view.
 */
import { bar, view } from '../parts/frames.ts';
import { factor_form, factor_states } from '../parts/second_factor.ts';
import { by_id, on_tap } from '../stored_forms.ts';

/**
 * The elements and workflows belong together, so both are spread into the view below.
 */
const { elements, workflows } = factor_form('factor', 'second_factor');

/** A code beside the password. */
export const second_factor = view({
  id: 'second_factor',
  name: 'Two-factor login',
  custom_states: factor_states,
  elements: { factor_bar: bar('factor_back', 'Back', 'Two-factor login'), ...elements },
  workflows: { ...workflows, ...by_id(on_tap('factor_back', ['GoPrevious'])) },
});
