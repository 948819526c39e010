/*
 * Makes the declared parameters of a view or reusable element readable at run time and in
 * expressions. Registration stores a reading function as a state of the instance, and
 * `customParameterMessages` builds operators that read that state. The two meet through
 * `state_name`, so both must keep forming names from `param_id` in the same way. Type and default
 * are worked out here for the editor's panels too.
 */
import { CUSTOM_PROP_IDENTIFIER } from '@/constants/groups';
import type { ElementInstance } from '@/core/element_instance';
import { color_property_to_rgba } from '@/lang/color_tokens';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { with_eval_node } from '@/lang/evaluation/eval_node_state';
import { evaluate } from '@/lang/evaluation/expression_eval';
import type { Expression } from '@/lang/expressions/Expression';
import type { ObjectLiteral } from '@/lang/expressions/ObjectLiteral';
import { list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { type HasProperties, is } from '@/lang/nodes';
import { owner_error } from '@/logger';
import { rgb_to_hex } from '@/u/shared/colors';

/** What a view or a reusable element declares, in stored order. */
export function declared_parameters(owner: HasProperties): Expression[] {
  // An owner whose property has no entries, as when nothing was declared, gives an empty array, so
  // callers can loop without a check.
  const parameters = owner.property('parameters');
  return 'entries' in parameters ? (parameters as ObjectLiteral).entries().to_array() : [];
}

/**
 * Built on the id and not the label, so renaming a parameter doesn't break expressions that use
 * it.
 */
const state_name = (parameter: Expression): string =>
  CUSTOM_PROP_IDENTIFIER + parameter.get_static_property('param_id');

/**
 * A missing type becomes 'boolean' for a checkbox and 'text' for other kinds, colors included. The
 * list form is applied last, around whichever type was found.
 */
export function ktype_id_of(parameter: Expression): string {
  const is_checkbox = parameter.get_static_property('editor_type') === 'Checkbox';
  const id = parameter.get_static_property('ktype_id') ?? (is_checkbox ? 'boolean' : 'text');
  return parameter.get_static_property('is_list') === true ? list_type(id) : id;
}

/**
 * `evaluate` returns several things, of which the first is the value.
 */
const default_value = (parameter: Expression, instance: ElementInstance): AuthorValue =>
  evaluate(parameter.json._raw_child('default_value'), instance.prop_eval_context())[0];

/**
 * Each parameter is a state of the instance, until somebody writes another value into it: what
 * `get_value` gives for its id, else its default.
 */
export function registerCustomParameterStates(
  instance: ElementInstance,
  owner: HasProperties,
  get_value?: (param_id: string) => AuthorValue,
): void {
  for (const parameter of declared_parameters(owner)) {
    const name = state_name(parameter);
    // The default steps in for null and undefined alone: a given false, 0 or empty text stands.
    const read = () =>
      with_eval_node(
        parameter,
        () =>
          get_value?.(parameter.get_static_property('param_id')) ??
          default_value(parameter, instance),
      );
    // The state receives a function, so nothing is evaluated during registration and parameters
    // may refer to ones declared after them.
    instance.state(
      name,
      guarded(read, () => report_circle(instance, parameter, name)),
    );
  }
}

/** Ends a reading that leads back to itself. */
function guarded(read: () => AuthorValue, report: () => void): () => AuthorValue {
  // One flag for each guarded parameter. If the default of A reads B and that of B reads A,
  // reading A sets its flag, goes through B and comes back to A, which reports the circle and
  // gives null instead of recursing without end. The `finally` matters: were the flag left set
  // after an error, the next ordinary reading would be reported as a circle.
  let is_reading = false;
  return () => {
    if (is_reading) {
      report();
      return null;
    }
    is_reading = true;
    try {
      return read();
    } finally {
      is_reading = false;
    }
  };
}

function report_circle({ element }: ElementInstance, parameter: Expression, name: string): void {
  const param_name = parameter.get_static_property('param_name');
  const display = `Property ${param_name} contains circular reference`;
  owner_error(display, {
    display,
    element_name: element.get_name(),
    element_id: element.id(),
    prop_name: name,
  });
}

/** The operator of the parameter whose own value the expression is part of. */
function edited_parameter(expression: AuthorValue, isDefinition: boolean): string | undefined {
  if (!is(expression, 'Expression')) return undefined;
  // Searches from the expression outwards, so the nearest match wins. In a definition, a parameter
  // is recognised by a JSON parent with both a label and an id; elsewhere, by a node named after
  // the parameter's state.
  for (const node of [expression, ...expression.parent_expressions()]) {
    const owner = isDefinition ? node.json.parent() : null;
    const param_id = owner?.text('param_name') && owner.text('param_id');
    if (param_id) return CUSTOM_PROP_IDENTIFIER + param_id;
    if (!isDefinition && node.node_name().includes(CUSTOM_PROP_IDENTIFIER)) return node.node_name();
  }
  return undefined;
}

/** "#0205D3", whichever way the colour is given. */
function shown_color(color: string): string {
  const plain = color.includes('var(') ? color_property_to_rgba(color) : color;
  // A color that is neither a variable nor in rgb form comes back as it was typed, in its own
  // letter case. 'rgb(2, 5, 211)' goes on and becomes '#0205D3'.
  if (plain === color && !color.includes('rgb')) return color;
  return rgb_to_hex(plain).code.toUpperCase();
}

/** For the editor. */
export function shown_default(parameter: Expression): string | undefined {
  const given = parameter.property('default_value');
  if (given.is_empty()) return undefined;
  const text = String(given.get_tree_display());
  return parameter.get_static_property('editor_type') === 'Color' ? shown_color(text) : text;
}

interface MessageOptions {
  /** The operators are for expressions inside the view or the reusable element itself. */
  isDefinition?: boolean;
}

/** An operator for each parameter, under the name of its state. */
export function customParameterMessages(
  owner: HasProperties,
  { isDefinition = false }: MessageOptions = {},
): Record<string, MessageSpec> {
  // Keyed by state name, so if two parameters had the same id, the later one would replace the
  // earlier.
  return Object.fromEntries(
    declared_parameters(owner).map((parameter) => {
      const name = state_name(parameter);
      const ktype = ktypes.get(ktype_id_of(parameter));
      // Inside the definition a reading falls back step by step: the state, then, outside run
      // mode, the default, and last the empty value of the type. In run mode the default is
      // skipped, as the registered state has already tried it.
      const read_inside = (instance: ElementInstance) =>
        instance.state(name) ??
        (instance.run_mode() ? null : default_value(parameter, instance)) ??
        ktype.get_kestro_null();
      const message: MessageSpec = {
        description: `'s ${parameter.get_static_property('param_name')}`,
        section: 'Properties',
        is_client_state: true,
        ret_ktype: ktype,
        // Without an instance there is nothing to read and the result is undefined. From outside,
        // the state is passed on as it is, null included.
        fn: (instance?: ElementInstance) =>
          instance && (isDefinition ? read_inside(instance) : instance.state(name)),
        ...(isDefinition && { caption: () => shown_default(parameter) }),
        // Keeps a parameter's operator from being offered within its own value, where it would
        // refer to itself. Circles through other parameters aren't seen here; `guarded` ends those
        // when they are read.
        filter_context: ({ owner_node }) => edited_parameter(owner_node, isDefinition) !== name,
        filter_context_new: ({ custom_param_name }) => custom_param_name !== name,
      };
      return [name, message];
    }),
  );
}
