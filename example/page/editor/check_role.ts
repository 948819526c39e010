import type { Expression } from '@/lang/expressions/Expression';
import type { PrivacyRole } from '@/lang/types/PrivacyRole';
import { problem_with, type Report } from './check_fields.ts';

/** What is read there depends on a screen or on a workflow: nobody asks a role from within one. */
const OUT_OF_REACH = new Set([
  ...['GetElement', 'ThisElement', 'ElementParent', 'ElementAncestor', 'CurrentCellsIndex'],
  ...['CurrentDataItem', 'CurrentPageItem', 'PageData', 'GetMouseData', 'GetParamFromUrl'],
  ...['Breakpoint', 'DefaultBreakpoint'],
  ...['PreviousStep', 'CurrentWorkflowItem', 'OldDataItem', 'APIEventParameter'],
]);

/**
 * A privacy role that can't be anybody's, or that shows what there isn't. Gives its condition, if more can
 * be said of that.
 */
export function check_role(role: PrivacyRole, report: Report): Expression | undefined {
  const condition = role.condition();
  if (role.name() !== 'everyone' && (!condition.exists() || condition.is_empty())) {
    report('This role has no condition: nobody has it');
  }
  const { view_fields, binding_fields } = role.get_permissions();
  const named = [view_fields, binding_fields].flatMap((fields) => Object.values(fields ?? {}));
  for (const name of new Set(named.map(String))) {
    const type = role.parent();
    const is_known = !type || type.field(name).exists() || !problem_with(type.to_ktype_obj(), name);
    if (!is_known) report(`This role names a field that there isn't: "${name}"`);
  }
  const sources = role.find_expressions().map(({ json }) => json.text('type') ?? '');
  if (!sources.some((source) => OUT_OF_REACH.has(source))) return condition;
  report('A role can read the thing and the current user, and nothing of a page or a workflow');
  return undefined;
}
