import type { ElementInstance } from '@/core/element_instance';
import { rehydrate_tree } from '@/db/hydrate';
import type { ChoiceMembers } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { eval_property_with_states, evaluate_property } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { UnexpectedError } from '@/u/shared/errors';
import { is_edit_mode } from '@/u/shared/run_environment';

/*
 * Inputs with one choice of several, as members of their definitions. The author types the choices,
 * one a line, or takes them from a list of data.
 */

const is_static = (element: GenericElement): boolean =>
  element.get_static_property('choices_style') === 'static';

/** The data type of the choices. */
export function _get_raw_ktype_dropdown(element: GenericElement): string {
  if (!is_static(element)) return element.get_static_property('dynamic_type') || 'text';
  // The editor worked it out when the author last typed them.
  const known = !is_edit_mode() && element.get_static_property('computed_value');
  return known || guess_ktype(element.get_static_property('choices'));
}

const lines_of = (choices: unknown): string[] =>
  typeof choices === 'string'
    ? choices
        .split('\n')
        .map((line) => line.trim())
        .filter(Boolean)
    : [];

const guess_ktype = (choices: unknown): string =>
  lines_of(choices).every(reads_as_number) ? 'number' : 'text';

/** Whether a line is no more than a number, however many zeros lead or follow. */
function reads_as_number(line: string): boolean {
  const number = String(parse_float(shortest_form(line)));
  return number === '0' || number === shortest_form(line);
}

function shortest_form(line: string): string {
  const keeps_zeros = /^0{1,4}$|^0{1,3}\./.test(line);
  const unpadded = keeps_zeros ? line : line.replace(/^0+/, '');
  return unpadded.replace(/(\.\d*?)0+$/, '$1').replace(/\.$/, '');
}

const parse_float = (text: string): number => or_throw().locale().parse_float(text);

/** The choices, as a list that can tell whether it holds a value. */
export function _get_raw_choice_list_dropdown(
  instance: ElementInstance,
  { _get_raw_ktype = _get_raw_ktype_dropdown }: ChoiceMembers,
): AuthorValue {
  const ktype_id = _get_raw_ktype(instance.element);
  const list_of = (items?: AuthorValue[]) => or_throw().db_instance().static_list(ktype_id, items);
  if (is_static(instance.element)) {
    const choices = lines_of(evaluate_property(instance, 'choices'));
    return list_of(ktype_id === 'number' ? choices.map(parse_float) : choices);
  }
  const source = evaluate_property(instance, 'data_source');
  if (typeof source?.get_children !== 'function') return list_of();
  if (typeof source.contains === 'function') return source;
  throw new UnexpectedError(`Get children but no contains: ${source.constructor.name} ${source}`);
}

/** Gives what is shown for a choice. */
export function _get_display_option(
  instance: ElementInstance,
): (choice: AuthorValue) => AuthorValue {
  const { element } = instance;
  if (is_static(element)) return (choice) => choice;
  const ktype_id = element.get_static_property('dynamic_type');
  return (choice) =>
    eval_property_with_states(
      element,
      'option_display_expression',
      instance.get_injected_context(choice, ktype_id),
    );
}

/** The choice that a drawn control keeps in its plain form. */
export const rehydrate_dropdown_value = (stored: AuthorValue): AuthorValue =>
  stored === '' ? null : (rehydrate_tree(or_throw().db_instance(), stored) ?? null);
