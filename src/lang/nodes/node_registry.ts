import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Expression } from '@/lang/expressions/Expression';
import type { Action } from '@/lang/workflow/Action';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { class_registry } from '@/u/shared/class_registry';
import { UnexpectedError } from '@/u/shared/errors';
import type { NodeClasses } from './node_classes';

/** Chooses the class of a node by what is stored. Some kinds want more than that: their owner, or a flag. */
type Factory = (json: AuthorValue, more?: AuthorValue) => AuthorValue;

/** Names the classes of nodes, so that whoever makes one needs none of their modules. */
const classes = class_registry<NodeClasses>('Unknown app node type');
/** Those that are offered carry their names themselves, since some are also made without their names. */
export const { offer, get, create, has, is, list } = classes;

export function add<Name extends keyof NodeClasses>(
  name: Name,
  node_class: NodeClasses[Name] & { lang_constructor?: string },
): void {
  classes.add(name, node_class);
  node_class.lang_constructor = name;
}

const factories = new Map<string, Factory>();

export function add_generic(kind: string, factory: Factory): void {
  factories.set(kind, factory);
}
export function create_generic(kind: string, json?: AuthorValue, more?: AuthorValue): AuthorValue {
  const factory = factories.get(kind);
  if (!factory) throw new UnexpectedError('Unknown generic app node type', { name: kind });
  return factory(json, more);
}

const maker =
  <T>(kind: string) =>
  (json: JSONNode | null | undefined, more?: AuthorValue): T =>
    create_generic(kind, json, more);

export const new_element = maker<GenericElement>('element');
export const new_expression = maker<Expression>('expression');
export const new_workflow_item = maker<GenericEvent | Action | null>('workflow_item');
export const new_event = maker<GenericEvent | null>('event');
export const new_action = maker<Action | null>('action');
