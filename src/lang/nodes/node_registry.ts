import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Expression } from '@/lang/expressions/Expression';
import type { AuthorValue, JSONNode } from '@/lang/types';
import type { Action } from '@/lang/workflow/Action';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { UnexpectedError } from '@/u/shared/errors';

/** A class of nodes: each is made with a JSON node, some with more. */
export type NodeClass = (abstract new (
  ...args: AuthorValue[]
) => object) & {
  lang_constructor?: string;
  make_new?: (json: JSONNode) => AuthorValue;
};
type Constructor = new (...args: AuthorValue[]) => AuthorValue;

/** Chooses the class of a node by what is stored. */
type Factory = (...args: AuthorValue[]) => AuthorValue;

const classes = new Map<string, NodeClass>();
const factories = new Map<string, Factory>();

/** Names a class of nodes, so that whoever makes one needs none of its modules. */
export function add(name: string, node_class: NodeClass, { abstract = false } = {}): void {
  classes.set(name, node_class);
  node_class.lang_constructor = name;
  if (!abstract && !node_class.make_new) {
    node_class.make_new = (json) => new (node_class as Constructor)(json);
  }
}
export function get(name: string): NodeClass {
  const node_class = classes.get(name);
  if (!node_class) throw new UnexpectedError('Unknown app node type', { name });
  return node_class;
}
export function create(name: string, ...args: AuthorValue[]): AuthorValue {
  return new (get(name) as Constructor)(...args);
}
export const has = (name: string): boolean => classes.has(name);
export const is = (value: unknown, name: string): boolean => value instanceof get(name);
export const list = (): string[] => [...classes.keys()];

export function add_generic(kind: string, factory: Factory): void {
  factories.set(kind, factory);
}
export function create_generic(kind: string, ...args: AuthorValue[]): AuthorValue {
  const factory = factories.get(kind);
  if (!factory) throw new UnexpectedError('Unknown generic app node type', { name: kind });
  return factory(...args);
}

type Make<T> = (json: JSONNode | null | undefined, ...more: AuthorValue[]) => T;

const maker =
  <T>(kind: string): Make<T> =>
  (...args) =>
    create_generic(kind, ...args);

export const new_element = maker<GenericElement>('element');
export const new_expression = maker<Expression>('expression');
export const new_workflow_item = maker<GenericEvent | Action | null>('workflow_item');
export const new_event = maker<GenericEvent | null>('event');
export const new_action = maker<Action | null>('action');
