import { LIST_ITEMS, LIST_TYPES } from '@/constants/mobile';
import type { EvalContext } from '@/lang/contracts/context';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import type { Instance } from './instance';

/** What lies in an element's context: an element, an expression, a state. */
interface InContext {
  context_element(): GenericElement | null | undefined;
}

/** A column of a table lies beside its cells, which name it. */
const COLUMN = 'TableMainAxis';
const column_id = (cell: { get_static_property(name: string): AuthorValue }): string =>
  cell.get_static_property('cell_main_axis_id');

/** The node and all that it lies in, from the nearest outwards. */
function upwards<Node extends { parent(): Node | null | undefined }>(
  start: Node | null | undefined,
): Node[] {
  const nodes: Node[] = [];
  for (let node = start; node; node = node.parent()) nodes.push(node);
  return nodes;
}

/** The nearest element of the type, the node's own included. */
export function get_ancestor_element(type: string, node: InContext): GenericElement | undefined {
  const nearest = (wanted: string) =>
    upwards(node.context_element()).find((element) => element.type() === wanted);
  const cell = type === COLUMN ? nearest('TableCell') : undefined;
  return cell ? (or_throw().app().element(column_id(cell)) ?? undefined) : nearest(type);
}

/** What the cell of a repeating container stands for while the app runs. */
const shown_as_cell = ['TableCrossAxis', 'SectionHeader', ...LIST_ITEMS];

type Visit = (instance: Instance | undefined) => void;

/** The nearest instance of one of the types, itself included; `visit` sees all on the way. */
export function get_runmode_element_ancestor_instance(
  types: string | readonly string[],
  instance: Instance | null | undefined,
  visit?: Visit,
): Instance | undefined {
  if (types === COLUMN) return find_column(instance, visit);
  const wanted = new Set(typeof types === 'string' ? [types] : types);
  if (shown_as_cell.some((type) => wanted.has(type))) wanted.add('GroupItem');
  let found = instance;
  while (found && !wanted.has(found.element.type())) {
    visit?.(found);
    found = found.parent();
  }
  visit?.(found ?? undefined);
  return found ?? undefined;
}

function find_column(instance: Instance | null | undefined, visit?: Visit): Instance | undefined {
  const cell = get_runmode_element_ancestor_instance('TableCell', instance);
  const table = get_runmode_element_ancestor_instance('Table', instance, visit);
  const column = cell && table?.find_instance_by_id(column_id(cell));
  visit?.(column ?? undefined);
  return column ?? undefined;
}

const repeating = ['RepeatingGroup', 'Table', ...LIST_TYPES];

/** The instance that repeats the context's element, and so knows its item. */
export function get_runtime_parent(context: EvalContext): Instance | undefined {
  const instance: Instance | undefined = context.element;
  return upwards(instance?.parent()).find(
    ({ element }) =>
      repeating.includes(element.type()) || element.get_states().includes('group_data'),
  );
}

/** Whether there is one such element for the other: a cell's content is seen in its cell only. */
export function is_element_visible(
  element: GenericElement | null | undefined,
  context_element: GenericElement | null | undefined,
): boolean {
  if (!element || !context_element) return false;
  if (element.root()?.id() !== context_element.root()?.id()) return false;
  const surrounding = repeating_ancestors(context_element);
  return repeating_ancestors(element).every((id) => surrounding.includes(id));
}

const repeating_ancestors = (element: GenericElement): (string | null)[] =>
  (element.parents?.().to_array() ?? [])
    .filter((ancestor) => ancestor.is_repeating())
    .map((ancestor) => ancestor.id());

export const get_element_parent = (node: InContext): GenericElement | null | undefined =>
  node.context_element()?.parent();

/** The id of the type of what the element's group shows; for a cell, of what its table shows. */
export function context_parent_ktype(element: GenericElement): string | null {
  const parent = element.parent();
  const group = element.type() === 'TableCell' ? parent?.parent() : parent;
  return group?.get_static_property('group_type') ?? null;
}

export const element_parent_ktype = (_properties: unknown, node: InContext): KtypeObject =>
  ktypes.get(context_parent_ktype(node.context_element() as GenericElement));
