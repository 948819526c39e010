import type { KtypeObject } from '@/lang/contracts/ktype';
import type { LiveExpression } from '@/lang/expressions/LiveExpression';
import { ObjectLiteral } from '@/lang/expressions/ObjectLiteral';
import type { TextExpression } from '@/lang/expressions/TextExpression';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import type { HasProperties } from '@/lang/nodes';
import type { Action } from '@/lang/workflow/Action';

type Report = (message: string) => void;

/** Every app has users, also one whose author has given them no fields. */
const is_gone = (type: KtypeObject): boolean =>
  type.id() !== 'user' && (type.custom_type() ?? type.option_set())?.exists() === false;

/** What is wrong with asking something of the type for the field or operator of that name. */
export function problem_with(type: KtypeObject, name: string): string | undefined {
  if (is_gone(type)) return 'Its data type was deleted';
  const made = type.custom_type();
  const field = made?.field(name);
  if (field?.exists()) {
    return field.deleted() ? `${type.display()}'s ${field.display()} was deleted` : undefined;
  }
  const { spec } = type.get_message(name);
  const is_known = spec && spec.description !== `[missing: ${name}]`;
  return is_known ? undefined : `${type.display()} has no "${name}"`;
}

/** The entries of a list that the author makes: fields, each with its value. */
const entries_of = (node: HasProperties, name: string): ObjectLiteral[] => {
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

/** Of a yes or no, which an expression gives as "sys.bool" and a field holds as "boolean"; of an id, which is a text. */
const is_system_form = (given: KtypeObject, expected: KtypeObject) =>
  given.id().startsWith('sys.') && given.matches(expected);

/** What is written into a thing. */
export function check_changes(action: Action, report: Report): void {
  for (const [name, type_of] of Object.entries(CHANGED)) {
    for (const entry of entries_of(action, name)) {
      const key = entry.get_static_property('key');
      const type = type_of(action);
      if (!key || !type.custom_type()?.exists()) continue;
      const problem = problem_with(type, key);
      if (problem) {
        report(problem);
        continue;
      }
      const field = type.get_message(key);
      const [expected, value] = [field.ret_ktype(), entry.entry('value')];
      const actual = value.get_eval_value();
      if (entry.get_static_property('action') || actual.id() === kestro_null) continue;
      if (expected.matches(actual) || is_system_form(actual, expected)) continue;
      const wanted = `${field.description(undefined, true)} should be a ${expected.display()}`;
      report(`${wanted} but right now it is a ${actual.display_for_issue()}`);
    }
  }
}

/** By which fields a search, or an operator of lists, chooses and sorts things of the type. */
export function check_search(
  source: LiveExpression,
  type: KtypeObject,
  name: string,
  report: Report,
): void {
  if (!type.custom_type()?.exists()) return;
  const fields = ['constraints', 'additional_sort_fields'].flatMap((list) =>
    entries_of(source, list).map(
      (one) => one.get_static_property('key') ?? one.get_static_property('sort_field'),
    ),
  );
  for (const key of new Set([...fields, source.get_static_property('sort_field')])) {
    const problem = key && !key.startsWith('_') && problem_with(type, key);
    if (problem) report(`${name}: ${problem}`);
  }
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
