import { CUSTOM_PROP_IDENTIFIER } from '@/constants/groups';
import type { ElementInstance } from '@/core/element_instance';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { with_eval_node } from '@/lang/evaluation/eval_node_state';
import { evaluate } from '@/lang/evaluation/expression_eval';
import type { Expression } from '@/lang/expressions/Expression';
import type { ObjectLiteral } from '@/lang/expressions/ObjectLiteral';
import { list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import type { HasProperties } from '@/lang/nodes';
import { owner_error } from '@/logger';

/** What a view or a reusable element declares, in stored order. */
function declared(owner: HasProperties): Expression[] {
  const parameters = owner.property('parameters');
  return 'entries' in parameters ? (parameters as ObjectLiteral).entries().to_array() : [];
}

const state_name = (parameter: Expression): string =>
  CUSTOM_PROP_IDENTIFIER + parameter.get_static_property('param_id');

function ktype_id_of(parameter: Expression): string {
  const is_checkbox = parameter.get_static_property('editor_type') === 'Checkbox';
  const id = parameter.get_static_property('ktype_id') ?? (is_checkbox ? 'boolean' : 'text');
  return parameter.get_static_property('is_list') === true ? list_type(id) : id;
}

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
  for (const parameter of declared(owner)) {
    const name = state_name(parameter);
    const read = () =>
      with_eval_node(
        parameter,
        () =>
          get_value?.(parameter.get_static_property('param_id')) ??
          default_value(parameter, instance),
      );
    instance.state(
      name,
      guarded(read, () => report_circle(instance, parameter, name)),
    );
  }
}

/** Ends a reading that leads back to itself. */
function guarded(read: () => AuthorValue, report: () => void): () => AuthorValue {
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

interface MessageOptions {
  /** The operators are for expressions inside the view or the reusable element itself. */
  isDefinition?: boolean;
}

/** An operator for each parameter, under the name of its state. */
export function customParameterMessages(
  owner: HasProperties,
  { isDefinition = false }: MessageOptions = {},
): Record<string, MessageSpec> {
  return Object.fromEntries(
    declared(owner).map((parameter) => {
      const name = state_name(parameter);
      const ktype = ktypes.get(ktype_id_of(parameter));
      const read_inside = (instance: ElementInstance) =>
        instance.state(name) ??
        (instance.run_mode() ? null : default_value(parameter, instance)) ??
        ktype.get_kestro_null();
      const message: MessageSpec = {
        description: `'s ${parameter.get_static_property('param_name')}`,
        section: 'Properties',
        is_client_state: true,
        ret_ktype: ktype,
        fn: (instance?: ElementInstance) =>
          instance && (isDefinition ? read_inside(instance) : instance.state(name)),
      };
      return [name, message];
    }),
  );
}
