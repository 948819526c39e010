import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import { load_element_definition } from '@/lang/elements/definition';
import { with_parts } from '@/lang/expression_utils';
import { S } from '@/lang/json/shrinks';
import {
  create,
  make_filter,
  type NodeFilter,
  new_element,
  type RawNode,
  raw_child,
  raw_children,
  raw_properties,
  set_owner,
  to_raw,
} from '@/lang/nodes';
import { get_plugin_and_type } from '@/lang/plugin_names';
import { event_find_expressions } from '@/lang/workflow/workflow_utils';
import { or_throw } from '@/lib';

/** All elements below one, parents first. */
export function find_elements(element: RawNode | undefined, filter?: NodeFilter): RawNode[] {
  if (!element) return [];
  const below = raw_children(element, S.elements).flatMap((child) => [
    child,
    ...find_elements(child),
  ]);
  return below.filter(make_filter(filter));
}

interface SearchOptions {
  /** Looks into the states of the elements' styles too. */
  include_style_expression?: boolean;
  /** Gives each expression with the id of its element. */
  return_with_element_info?: boolean;
}

/** The expressions of an element and of everything below it; `seen` holds the ids already walked. */
export function element_find_expressions(
  element: RawNode | undefined,
  filter?: NodeFilter,
  options: SearchOptions = {},
  seen: Set<string> = new Set(),
): AuthorValue[] {
  const id: string = element?._raw?.id;
  if (!element || seen.has(id)) return [];
  seen.add(id);
  const passes = make_filter(filter);
  const found = [
    ...raw_properties(element, new_element).flatMap((property) => with_parts(property, passes)),
    ...(options.include_style_expression ? style_expressions(element, filter, seen) : []),
    ...raw_children(element, S.states).flatMap((state) => state_find_expressions(state, filter)),
    ...raw_children(element, S.workflows).flatMap((event) => event_find_expressions(event, filter)),
  ];
  return [
    ...(options.return_with_element_info ? found.map((expression) => [expression, id]) : found),
    ...raw_children(element, S.elements).flatMap((child) =>
      element_find_expressions(child, filter, options, seen),
    ),
  ];
}

function style_expressions(element: RawNode, filter: NodeFilter, seen: Set<string>): RawNode[] {
  const name = element._raw[S.style];
  if (typeof name !== 'string') return [];
  const style = or_throw().app().style(name);
  seen.add(style.id());
  return raw_children(to_raw(style), S.states).flatMap((state) =>
    state_find_expressions(state, filter),
  );
}

/** The expressions in a conditional state's condition and properties. */
export function state_find_expressions(state: RawNode | undefined, filter?: NodeFilter): RawNode[] {
  if (!state) return [];
  const passes = make_filter(filter);
  const make_state = (json: JSONNode) => create('State', json);
  const condition = raw_child(state, S.condition);
  return [
    ...(condition ? [set_owner(condition, state, make_state)] : []),
    ...raw_properties(state, make_state),
  ].flatMap((expression) => with_parts(expression, passes));
}

/** The conditional states stored with an element or a style. */
export function get_states_from_raw_json(json: JSONNode): JSONNode[] {
  const states = json.child('states').children();
  return states.filter((state) => state.exists());
}

/** "RepeatingGroup" for the type shown as "Repeating Group"; for an unknown type, its own name. */
export function get_short_display(type: string): string {
  const display = load_element_definition(type)?.display;
  return display ? display.replaceAll(' ', '') : (get_plugin_and_type(type)[1] ?? '');
}

/** Only the editor can switch it off. */
export function _use_issue_checker(): boolean {
  return (or_throw() as AuthorValue).design_tab?.issue_checker_on ?? true;
}
