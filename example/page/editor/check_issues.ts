import { evaluate_condition } from '@/client/debugger/evaluate_condition';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { DataSource } from '@/lang/expressions/DataSource';
import type { Expression } from '@/lang/expressions/Expression';
import { type AppNode, is } from '@/lang/nodes';
import type { Action } from '@/lang/workflow/Action';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';

/** One line of the editor's list of issues. */
export interface Issue {
  /** Of the element, the workflow or the action that has it. */
  id: string | null;
  message: string;
}

/** All that is wrong with an element or a workflow and with what it holds. */
export function check_issues(root: AppNode): Issue[] {
  const issues: Issue[] = [];
  const visit = (node: AppNode, within: string | null): void => {
    const id = node.has_id() ? node.id() : within;
    const report = (message: string) => void issues.push({ id, message });
    for (const part of check(node, report)) visit(part, id);
  };
  visit(root, null);
  return issues;
}

type Report = (message: string) => void;

/** Gives what has to be checked next. */
function check(node: AuthorValue, report: Report): AppNode[] {
  if (is(node, 'GenericElement')) return check_element(node, report);
  if (is(node, 'GenericEvent')) return check_event(node, report);
  if (is(node, 'Action')) return check_action(node, report);
  if (is(node, 'State')) return [node.condition(), ...node.properties()];
  return check_expression(node, report);
}

function check_element(element: GenericElement, report: Report): AppNode[] {
  const children = element.check_for_errors(report)?.children;
  if (!children) return [];
  for (const { name, condition, value_setter } of element.fields()) {
    const data = value_setter && element.property(name);
    if (!data || data.is_empty() || !evaluate_condition(condition, element)) continue;
    if (value_setter.no_need_to_show_message()) continue;
    const issue = value_setter.generate_message(data);
    if (issue) report(issue.message);
  }
  return children;
}

function check_event(event: GenericEvent, report: Report): AppNode[] {
  event.E.check_for_errors?.(event, report);
  return [...event.properties(), ...event.actions()];
}

function check_action(action: Action, report: Report): AppNode[] {
  action.A.check_for_errors?.(action, report);
  return [...action.properties()];
}

/** An expression may hold others: in a text, as an argument. */
function check_expression(expression: Expression, report: Report): AppNode[] {
  const parts = [expression, ...expression.find_expressions()].filter((part) =>
    is(part, 'DataSource'),
  );
  const sources = new Map(parts.map((part) => [part.path(), part as DataSource]));
  for (const source of sources.values()) {
    source.get_eval_value(report);
    const issue = source.D.check_for_errors?.(source.get_static_property_fetcher(), source);
    if (issue) report(issue);
  }
  return [];
}
