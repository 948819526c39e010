import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Expression } from '@/lang/expressions/Expression';

/** For the editor: of an element's properties, this one may speak of the value that the element brings. */
export const injects_into =
  (property: string) =>
  (_element: GenericElement, expression: Expression): boolean =>
    [expression, ...expression.parent_expressions()].some(
      (node) => node.json.parent()?.name() === 'properties' && node.node_name() === property,
    );
