/*
 * Walks down from an element, a workflow or a privacy role and collects what is wrong as a flat
 * list of issues. `check_issues` passes each node to `check`, which picks the checks by the kind
 * of node and returns the nodes to visit next. Findings travel through a `report` callback that is
 * bound to an id, often wrapped in a `tell` that puts a name in front. Many single rules live in
 * the neighbouring modules; the code here decides their order and follows expressions link by
 * link. No state is kept between two calls.
 */
import { LEGACY_PARAM_ID } from '@/constants/core';
import { event_of } from '@/core/core_datasources/utilities/event_parameters';
import { relevant_elements } from '@/core/core_events/event_element_mapping';
import { appquery } from '@/lang/appquery';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { missing_element } from '@/lang/elements/missing_element';
import type { Root } from '@/lang/elements/Root';
import type { State } from '@/lang/elements/State';
import type { DataSource } from '@/lang/expressions/DataSource';
import type { Expression } from '@/lang/expressions/Expression';
import type { LiveExpression } from '@/lang/expressions/LiveExpression';
import { MessageNode } from '@/lang/expressions/MessageNode';
import { TextExpression } from '@/lang/expressions/TextExpression';
import { is_list, kestro_null, list_element_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { type AppNode, is } from '@/lang/nodes';
import { PrivacyRole } from '@/lang/types/PrivacyRole';
import type { Action } from '@/lang/workflow/Action';
import { APIEventObject, type GenericEvent } from '@/lang/workflow/WorkflowObject';
import {
  check_choices,
  check_connection,
  check_needs,
  check_place,
  check_reach,
  check_way_back,
} from './check_choices.ts';
import {
  check_binding,
  check_changes,
  check_search,
  check_text,
  problem_with,
  type Report,
} from './check_fields.ts';
import { check_data, check_given } from './check_given.ts';
import { check_names, check_values } from './check_properties.ts';
import { check_role } from './check_role.ts';
import { below } from './sets.ts';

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
    // A node without an id of its own takes over the one it was reached from, so an issue in an
    // expression is listed under the element or action that holds it.
    const id = node.has_id() ? node.id() : within;
    const report = (message: string) => void issues.push({ id, message });
    // `check` returns only when it is done with the node, so a node's own issues stand before
    // those of its parts.
    for (const part of check(node, report)) visit(part, id);
  };
  visit(root, null);
  return issues;
}

/**
 * Of pages, views and reusable elements. Authors who make them at the same moment may give them the same name,
 * which then leads to only one of them.
 */
export function names_given_twice(): string[] {
  const roots: Root[] = [...appquery.pages(), ...appquery.custom_definitions()];
  // A root without a name adds nothing, so nameless ones don't count as twins.
  const names = roots.flatMap((root) => root.name() ?? []);
  // Keeps each later occurrence: of `a, b, a, a` the last two pass, as the first `a` is at 0, and
  // the set makes them one.
  return [...new Set(names.filter((name, at) => names.indexOf(name) < at))];
}

/** Gives what has to be checked next. */
function check(node: AuthorValue, report: Report): AppNode[] {
  if (is(node, 'GenericElement')) return check_element(node, report);
  if (is(node, 'GenericEvent')) return check_event(node, report);
  if (is(node, 'Action')) return check_action(node, report);
  if (is(node, 'State')) return check_state(node, report);
  if (node instanceof PrivacyRole) {
    const condition = check_role(node, report);
    if (condition) check_condition(condition, report);
    return condition ? [condition] : [];
  }
  // What is none of the kinds above is taken for an expression, so a new kind of node needs its
  // own line before this one.
  return check_expression(node, report);
}

function check_element(element: GenericElement, report: Report): AppNode[] {
  if (element.E === missing_element) report(`Could not find ${element.type()}`);
  // The element's own check also gives its children. Without them the remaining checks are skipped
  // and nothing below is visited.
  const children = element.check_for_errors(report)?.children;
  if (!children) return [];
  check_binding(element, report);
  check_values(element, element.fields(), report, element.get_field_metadata());
  check_data(element, report);
  if (shows(element, element.root()?.id() ?? null)) report('A reusable element can’t hold itself');
  check_choices(element, (what) => report(`The ${what} of this element was deleted`));
  const style = element.json.text('style');
  if (style && !appquery.app().json.child('styles').child(style).exists()) {
    report('The style of this element was deleted');
  }
  return children;
}

/** Whether the reusable element that it shows is the one with that id, or holds that. */
function shows(
  element: GenericElement,
  id: string | null,
  seen = new Set<string | null>(),
): boolean {
  // `seen` ends the search where reusable elements hold each other. If A holds one that shows B,
  // and B one that shows A, then the search from the element in A looks through B, finds A and
  // gives true.
  const definition = element.E.custom_definition?.();
  if (!definition || seen.has(definition.id())) return false;
  seen.add(definition.id());
  return definition.id() === id || below(definition).some((one) => shows(one, id, seen));
}

function check_event(event: GenericEvent, report: Report): AppNode[] {
  event.E.check_for_errors?.(event, report);
  check_choices(event, (what) => report(`The ${what} of this workflow was deleted`));
  const tell = (message: string) => report(`This workflow: ${message}`);
  check_names(event, tell);
  check_values(event, event.E.fields?.(event) ?? [], tell);
  check_start(event, report);
  check_condition(event.condition(), report);
  const steps = event.json.child('actions').children();
  // Counts what is stored against what the workflow reads. With steps at 0 and 2 that is two
  // against one, since reading stops at the gap.
  if (steps.length > event.actions().length) {
    report('The last steps of this workflow never run: the one before them is missing');
  }
  return [...event.properties(), ...event.actions()];
}

/** Nobody starts it, or another one in its place. */
function check_start(event: GenericEvent, report: Report): void {
  // Only some types of event are tied to elements; for the others the list is empty and no choice
  // is needed.
  if (relevant_elements(event.type()).length && !event.element_id()) {
    report('This workflow never runs: choose an element');
  }
  if (event.type() === 'ConditionTrue' && event.condition().is_empty()) {
    report('This workflow never runs: it has no condition');
  }
  if (!(event instanceof APIEventObject)) return;
  const name = event.wf_name();
  const others = appquery
    .api()
    .events()
    .filter((one) => one.id() !== event.id());
  // The optional call is needed because the cast is not checked: an event of another class may
  // lack `wf_name`.
  if (name && others.some((one) => (one as APIEventObject).wf_name?.() === name)) {
    report('Another backend workflow has the same name: only one of them can be called by it');
  }
}

function check_action(action: Action, report: Report): AppNode[] {
  // A step whose definition is gone is recognised by the text it displays. Stopping here avoids
  // follow-on issues from checks that need the definition.
  if (action.A.display?.(action).startsWith('[missing')) {
    report(`Could not find ${action.type()}`);
    return [];
  }
  action.A.check_for_errors?.(action, report);
  check_place(action, report);
  check_needs(action, report);
  check_way_back(action, report);
  // Adds the step's name for checks whose messages don't say where they belong. `report` is passed
  // bare to those that word the whole sentence.
  const tell = (message: string) => report(`${action.display()}: ${message}`);
  check_names(action, tell);
  check_values(action, action.A.fields?.(action) ?? [], tell);
  check_choices(action, (what) => tell(`the ${what} was deleted`));
  check_reach(action, tell);
  check_connection(action, tell);
  check_changes(action, tell);
  check_given(action, tell);
  check_condition(action.property('condition'), report);
  return [...action.properties()];
}

function check_state(state: State, report: Report): AppNode[] {
  check_condition(state.condition(), report);
  return [state.condition(), ...state.properties()];
}

/** Anything else than a yes or no never holds. */
function check_condition(condition: Expression, report: Report): void {
  const type = condition.get_eval_value();
  // An empty condition and one of unknown type pass here, as neither shows a wrong type.
  const has_type = !condition.is_empty() && type.id() !== kestro_null;
  if (has_type && !ktypes.get('sys.bool').matches(type)) {
    report(`This condition should be a yes or no but right now it is of type ${type.display()}`);
  }
}

/** An expression may hold others: in a text, as an argument. */
function check_expression(expression: Expression, report: Report): AppNode[] {
  // Keyed by path, so a part that is found more than once is checked and reported once.
  const parts = new Map(
    [expression, ...expression.find_expressions()].map((part) => [part.path(), part]),
  );
  const sources: DataSource[] = [];
  for (const part of parts.values()) {
    if (part instanceof TextExpression) check_text(part, report);
    if (is(part, 'DataSource')) sources.push(part as DataSource);
  }
  for (const source of sources) {
    source.get_eval_value((message, argument) => {
      // An empty argument is described by the operator in front of it, as in `"+" needs something
      // behind it`. Where there is no such operator the original message is used.
      const operator = argument.is_empty() && argument.parent_expression()?.display().trim();
      report(operator ? `"${operator}" needs something behind it` : message);
    });
    check_names(source, (message) => report(`${source.display()}: ${message}`));
    const issue = source.D.check_for_errors?.(source.get_static_property_fetcher(), source);
    if (issue) report(issue);
    check_choices(source, (what) => report(`An expression reads from a deleted ${what}`));
    if (source.type() === 'GetElement') check_reach(source, report);
    if (source.type() === 'Search' && !source.get_static_property('type_to_find')) {
      report('A search finds nothing: choose a data type');
    }
    if (reads_lost_parameter(source)) {
      report('An expression reads a parameter that this workflow does not have');
    }
    if (source.type() === 'PreviousStep' && source.get_ktype().id() === kestro_null) {
      report('An expression reads the result of a step that gives none here');
    }
    check_search(
      source,
      ktypes.get(source.get_static_property('type_to_find')),
      'A search',
      report,
    );
    // Starts at the source itself, whose type decides what the first message may be.
    check_chain(source, report);
  }
  // Nested expressions were handled in the loops above. Returning them would have them visited
  // again and their issues listed twice.
  return [];
}

const PARAMETERS = ['CurrentWorkflowItem', 'APIEventParameter'];

/** Older workflows have a single one, which has no id. */
function reads_lost_parameter(source: DataSource): boolean {
  const id = source.get_static_property('param_id');
  const event = event_of(source);
  // Outside a workflow there is no event to compare with, so nothing counts as lost.
  if (!PARAMETERS.includes(source.type()) || !event || !id || id === LEGACY_PARAM_ID) return false;
  return !event.get_custom_parameters().some(({ param_id }) => param_id === id);
}

/** Behind a field that is gone nothing can be said of the others. */
function check_chain(link: LiveExpression, report: Report): void {
  const next = link.next();
  const type = link.get_ktype();
  // Ends the recursion: either the chain is over, or the type of this link is unknown and the next
  // name can't be judged.
  if (!(next instanceof MessageNode) || type.id() === kestro_null) return;
  // For a first quote followed by `old_text`, `type` is Quote and the name is looked up in it.
  // When the type itself is gone there is nothing to look in, so the message names only what was
  // asked for.
  const problem = type.is_missing()
    ? `There is nothing here that has a "${next.name()}"`
    : problem_with(type, next.name());
  if (problem) {
    report(problem);
    return;
  }
  const name = next.display().trim();
  check_names(next, (message) => report(`${name}: ${message}`));
  // Filters and sorting name fields of the things in the list, so the type of one element is
  // passed on and not that of the list.
  if (is_list(type.id())) {
    check_search(next, ktypes.get(list_element_type(type.id())), name, report);
  }
  check_chain(next, report);
}
