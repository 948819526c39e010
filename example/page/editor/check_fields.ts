import { get_element_autobind_type } from '@/core/autobind_type';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Expression } from '@/lang/expressions/Expression';
import type { LiveExpression } from '@/lang/expressions/LiveExpression';
import { ObjectLiteral } from '@/lang/expressions/ObjectLiteral';
import type { TextExpression } from '@/lang/expressions/TextExpression';
import { is_list, kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import type { HasProperties } from '@/lang/nodes';
import type { Action } from '@/lang/workflow/Action';

export type Report = (message: string) => void;

/** Every app has users, also one whose author has given them no fields. */
const is_gone = (type: KtypeObject): boolean =>
  type.id() !== 'user' && (type.custom_type() ?? type.option_set())?.exists() === false;

/** What is wrong with asking something of the type for the field or operator of that name. */
export function problem_with(type: KtypeObject, name: string): string | undefined {
  if (is_gone(type)) return 'Its data type was deleted';
  const field = type.custom_type()?.field(name) ?? type.option_set()?.attribute(name);
  if (field?.exists()) {
    return field.deleted() ? `${type.display()}'s ${field.display()} was deleted` : undefined;
  }
  const { spec } = type.get_message(name);
  const is_known = spec && spec.description !== `[missing: ${name}]`;
  return is_known ? undefined : `${type.display()} has no "${name}"`;
}

/** The entries of a list that the author makes: fields, each with its value. */
export const entries_of = (node: HasProperties, name: string): ObjectLiteral[] => {
  const list = node.property(name);
  if (!(list instanceof ObjectLiteral)) return [];
  return list.entries().flatMap((entry) => (entry instanceof ObjectLiteral ? entry : []));
};

const CHANGED: Record<string, (action: Action) => KtypeObject> = {
  initial_values: (action) => ktypes.get(action.get_static_property('thing_type')),
  changes: (action) =>
    ktypes.get(
      action.get_static_property('type_to_change') ??
        action.property('to_change').get_eval_value().id(),
    ),
};

/** A yes or no comes from an expression as "sys.bool", and a field holds it as "boolean"; an id is a text. */
const takes = (expected: KtypeObject, given: KtypeObject): boolean =>
  expected.matches(given) || (given.id().startsWith('sys.') && given.matches(expected));

/** What is wrong with a value where something of the type is wanted. Of no value, and of an unknown one, nothing is said. */
export function misfit(value: Expression, expected: KtypeObject, name: string): string | undefined {
  const actual = value.get_eval_value();
  if (value.is_empty() || [actual, expected].some((type) => type.id() === kestro_null)) return;
  if (takes(expected, actual)) return;
  return `${name} should be a ${expected.display()} but right now it is a ${actual.display_for_issue()}`;
}

/** What a field takes: a list may get or lose one item, and is made of one, too. */
function wanted_for(field: KtypeObject, action: string | null, given: KtypeObject): KtypeObject {
  const item = field.inner();
  const is_of_item = ['add', 'remove'].includes(action ?? '') || !is_list(given.id());
  return item && is_of_item ? item : field;
}

/** What is written into a thing. */
export function check_changes(action: Action, report: Report): void {
  for (const [name, type_of] of Object.entries(CHANGED)) {
    for (const entry of entries_of(action, name)) {
      const key = entry.get_static_property('key');
      const type = type_of(action);
      if (!key && !entry.entry('value').is_empty()) report('choose the field for each value');
      if (!key || !type.custom_type()?.exists()) continue;
      const field = type.get_message(key);
      const [value, change] = [entry.entry('value'), entry.get_static_property('action')];
      const expected = wanted_for(field.ret_ktype(), change, value.get_eval_value());
      const problem =
        problem_with(type, key) ?? misfit(value, expected, field.description(undefined, true));
      if (problem) report(problem);
    }
  }
}

const WITH_FIELD = ['equals', 'not equal', 'greater than', 'gte', 'less than', 'lte'];
const WITH_ITEMS = ['contains', 'not contains'];

/** A field is compared with something of its type, or one of its items is. Other constraints take more. */
function check_constraint(type: KtypeObject, constraint: ObjectLiteral): string | undefined {
  const key = constraint.get_static_property('key');
  const kind = constraint.get_static_property('constraint_type');
  const field = type.get_message(key ?? '');
  if (!key || !field.spec) return undefined;
  const whole = field.ret_ktype();
  const expected = WITH_FIELD.includes(kind) ? whole : WITH_ITEMS.includes(kind) && whole.inner();
  if (!expected) return undefined;
  return misfit(constraint.entry('value'), expected, field.description(undefined, true));
}

/** By which fields a search, or an operator of lists, chooses and sorts things of the type. */
export function check_search(
  source: LiveExpression,
  type: KtypeObject,
  name: string,
  report: Report,
): void {
  if (!type.custom_type()?.exists()) return;
  const constraints = entries_of(source, 'constraints');
  const fields = [...constraints, ...entries_of(source, 'additional_sort_fields')].map(
    (one) => one.get_static_property('key') ?? one.get_static_property('sort_field'),
  );
  const problems = [...new Set([...fields, source.get_static_property('sort_field')])].map(
    (key) => key && !key.startsWith('_') && problem_with(type, key),
  );
  for (const one of constraints) problems.push(check_constraint(type, one));
  for (const problem of problems) if (problem) report(`${name}: ${problem}`);
}

/** What is filled in there goes into a field of the thing around it, or nowhere. */
export function check_binding(element: GenericElement, report: Report): void {
  const type_id = element.get_static_property('auto_binding') && get_element_autobind_type(element);
  if (!type_id) return;
  const problem = problem_with_binding(element, ktypes.get(type_id));
  if (problem) report(`${element.get_name()}: what is filled in is saved nowhere: ${problem}`);
}

function problem_with_binding(element: GenericElement, type: KtypeObject): string | undefined {
  const key: string | null = element.get_static_property('bind_field');
  if (!key) return 'choose the field for it';
  const problem = problem_with(type, key);
  if (problem) return problem;
  const field = type.get_message(key);
  const [expected, given] = [field.ret_ktype(), element.get_state_value('value')];
  if (given.id() === kestro_null || takes(expected, given)) return undefined;
  const name = field.description(undefined, true);
  return `${name} is a ${expected.display()} and takes no ${given.display_for_issue()}`;
}

/** Of a thing or an option a text shows nothing, only of their fields. */
export function check_text(text: TextExpression, report: Report): void {
  for (const entry of text.entries()) {
    const type = entry.get_eval_value();
    if (entry.is_empty() || type.id() === kestro_null || type.is_missing()) continue;
    if (type.has_runmode_display() || is_gone(type)) continue;
    report(`A text shows nothing of the type ${type.display()}: choose one of its fields`);
  }
}
