/*
 * Hands an expression the item that its surroundings are working on. The context supplies it as a
 * function, called with the properties, the context and the stored form. In the definition, the
 * type is found by climbing to the nearest filter or text format around the expression; failing
 * that the owner is asked, and the last resort is 'null'.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import type { DataSource } from '@/lang/expressions/DataSource';
import type { Expression } from '@/lang/expressions/Expression';
import type { MessageNode } from '@/lang/expressions/MessageNode';
import * as logger from '@/logger';
import { from_context } from './utilities/from_context';

/** The item that an expression is evaluated for, one after the other. */
export const InjectedValue: DatasourcePlugin = {
  ...from_context('injected_value'),
  get_ktype: (_get_property, node) => item_type(node) ?? type_of_owner(node) ?? 'null',
  evaluate(properties, context, ktype, stored) {
    const injected: AuthorValue = context.datasources?.injected_value;
    // Only a function can supply an item; any other value, undefined included, is logged and null
    // is cast instead.
    if (typeof injected === 'function')
      return ktype.cast(injected(properties, context, stored) ?? null);
    const injected_value_string = String(injected);
    logger.info('non-null injected_value passed through', { injected_value_string });
    return ktype.cast(null);
  },
  get_unique_string: () => null,
};

const goes_through_items = (node: Expression | null): node is MessageNode =>
  ['filtered', 'format_as_text'].includes((node as Partial<MessageNode> | null)?._name ?? '');

/** The type of the items that the nearest operator around the expression goes through. */
function item_type(node: Expression): KtypeObject | null {
  let inner = node;
  let outer = node.parent_expression();
  while (outer && inner.path().includes('.')) {
    // Being inside an operator's properties is what counts; from another part of the message the
    // climb goes on.
    if (inner.node_name() === 'properties' && goes_through_items(outer)) {
      return outer._parent_value.inner();
    }
    inner = outer;
    outer = outer.parent_expression();
  }
  return null;
}

function type_of_owner(node: DataSource): string | KtypeObject | undefined {
  const owner: AuthorValue = node.owner;
  return owner.get_injected_ktype?.(node) ?? owner.E?.get_injected_ktype?.(owner);
}
