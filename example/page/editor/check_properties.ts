import { evaluate_condition } from '@/client/debugger/evaluate_condition';
import { DropdownContents } from '@/editor/dropdown_contents';
import type { EditorField, FieldsMetadata } from '@/lang/contracts/fields';
import type { Expression } from '@/lang/expressions/Expression';
import { ObjectLiteral } from '@/lang/expressions/ObjectLiteral';
import * as ktypes from '@/lang/ktypes';
import type { HasProperties } from '@/lang/nodes';
import { own } from '@/u/shared/k_object';
import { CHOICES } from './check_choices.ts';
import { misfit, type Report } from './check_fields.ts';
import { choices_of } from './sets.ts';

/* What a definition tells of its properties: which there are, and what each may hold. */

/** Whoever writes a definition by hand may misspell one. Elements have some that their types don't name. */
export function check_names(node: HasProperties, report: Report): void {
  const known = node.field_names();
  if (known === 'DETECT') return;
  for (const name of node.properties().map((one) => one.node_name())) {
    if (!own(known, name)) report(`it has no “${name}”`);
  }
}

/** Others say more of these. */
const is_told = (name: string) => own(CHOICES, name) || name === 'bind_field';

const no_choice = (chosen: unknown, name: string) => `“${chosen}” is no choice for “${name}”`;

/** Asks the rows of a panel, and where there is none for a property, what else is known of it. */
export function check_values(
  node: HasProperties,
  rows: readonly EditorField[],
  report: Report,
  { ...others }: FieldsMetadata = {},
): void {
  for (const row of rows) {
    delete others[row.name];
    const value = node.property(row.name);
    if (row.ignore_issue_checker || value.is_empty() || !evaluate_condition(row.condition, node)) {
      continue;
    }
    const problem = !is_told(row.name) && problem_with_value(row, value);
    if (problem) report(problem);
    if (!(value instanceof ObjectLiteral) || !row.sub_properties) continue;
    for (const entry of value.entries()) {
      check_values(entry, row.sub_properties(entry, node), report);
    }
  }
  for (const [name, { caption, condition, validate }] of Object.entries(others)) {
    const value = node.property(name);
    if (!validate || is_told(name) || value.is_empty() || !value.is_static()) continue;
    if (condition?.(node) !== false && !validate(node)) {
      report(no_choice(value.get_static(), caption));
    }
  }
}

function problem_with_value(row: EditorField, value: Expression): string | undefined {
  const { set, ktype, value_setter, caption: name = row.name } = row;
  if (value_setter?.no_need_to_show_message()) return undefined;
  const issue = value_setter?.generate_message(value);
  if (issue) return issue.message;
  if (ktype) return misfit(value, ktypes.get(ktype), name);
  const chosen = value.is_static() && value.get_static();
  if (!set || typeof chosen !== 'string') return undefined;
  const may_stay = set instanceof DropdownContents && set.options.is_legal?.(chosen);
  const is_offered =
    'contains' in set ? set.contains(chosen) : set.some((item) => item.value === chosen);
  return may_stay || is_offered ? undefined : `${no_choice(chosen, name)}${offered(row)}`;
}

const MOST_NAMED = 20;

/** Whoever writes a definition by hand has no list before him. */
function offered(row: EditorField): string {
  const values = choices_of(row).flatMap(({ value }) => value || []);
  const more = values.length > MOST_NAMED ? ' …' : '';
  return values.length ? `: there is ${values.slice(0, MOST_NAMED).join(', ')}${more}` : '';
}
