import type { KtypeObject } from '@/lang/contracts/ktype';
import type { DataSource } from '@/lang/expressions/DataSource';
import { ObjectLiteral } from '@/lang/expressions/ObjectLiteral';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import type { HasProperties } from '@/lang/nodes';
import type { Action } from '@/lang/workflow/Action';

type Report = (message: string) => void;

/** A deleted one is kept with its data, and nobody is offered it any more. */
export function has_field(type: KtypeObject, name: string): boolean {
  const field = type.custom_type()?.field(name);
  if (field?.exists()) return !field.deleted();
  const { spec } = type.get_message(name);
  return !!spec && spec.description !== `[missing: ${name}]`;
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

/** What is written into a thing. */
export function check_changes(action: Action, report: Report): void {
  for (const [name, type_of] of Object.entries(CHANGED)) {
    for (const entry of entries_of(action, name)) {
      const key = entry.get_static_property('key');
      const type = type_of(action);
      if (!key || !type.custom_type()) continue;
      if (!has_field(type, key)) {
        report(`${type.display()} has no field "${key}"`);
        continue;
      }
      const field = type.get_message(key);
      const [expected, value] = [field.ret_ktype(), entry.entry('value')];
      const actual = value.get_eval_value();
      if (entry.get_static_property('action') || actual.id() === kestro_null) continue;
      if (expected.matches(actual)) continue;
      const wanted = `${field.description(undefined, true)} should be a ${expected.display()}`;
      report(`${wanted} but right now it is a ${actual.display_for_issue()}`);
    }
  }
}

/** By which fields a search chooses. */
export function check_search(source: DataSource, report: Report): void {
  const type = ktypes.get(source.get_static_property('type_to_find'));
  if (!type.custom_type()?.exists()) return;
  for (const entry of entries_of(source, 'constraints')) {
    const key = entry.get_static_property('key');
    if (!key || key.startsWith('_') || has_field(type, key)) continue;
    report(`A search asks for "${key}", which ${type.display()} has no field for`);
  }
}
