/*
 * Decides which class represents a stored value and registers the result as the generic
 * 'expression'. A request for a node goes through the cache of its place in the definition, and
 * make runs only when nothing is kept there under the key.
 */
import type { JSONNode } from '@/lang/contracts/values';
import { S } from '@/lang/json/shrinks';
import type { AppNode } from '@/lang/nodes';
import * as nodes from '@/lang/nodes';
import { is_edit_mode } from '@/u/shared/run_environment';
import { DataSource } from './DataSource';
import { Empty } from './Empty';
import { Expression } from './Expression';
import { GeoAddressNode } from './GeoAddressNode';
import { Literal } from './Literal';
import { LiveExpression } from './LiveExpression';
import { MessageNode } from './MessageNode';
import { ObjectLiteral } from './ObjectLiteral';
import { TextExpression } from './TextExpression';

export { make_partial_expression_evaluator } from '@/lang/evaluation/expression_eval';
export { create_reduced, expression_find_expressions } from '@/lang/expression_utils';
export { get_static, is_static } from './static_values';

nodes.offer({
  Expression: () => Expression,
  Empty: () => Empty,
  Literal: () => Literal,
  ObjectLiteral: () => ObjectLiteral,
  TextExpression: () => TextExpression,
  LiveExpression: () => LiveExpression,
  DataSource: () => DataSource,
  MessageNode: () => MessageNode,
  GeoAddressNode: () => GeoAddressNode,
});

/** The kinds with a class of their own; every other type names a data source. */
const kinds = new Map<string, 'Empty' | 'MessageNode' | 'TextExpression' | 'GeoAddressNode'>([
  ['Empty', 'Empty'],
  ['Message', 'MessageNode'],
  ['TextExpression', 'TextExpression'],
  ['GeoAddress', 'GeoAddressNode'],
]);

function make(json: JSONNode, owner: AppNode): Expression {
  const stored = json._raw();
  // Loose equality catches a missing value as well as a stored null.
  if (stored == null) return new Empty(json, owner);
  const type = stored[S.type];
  // Scalars have no type either, so typeof separates them: { width: 1 } becomes an ObjectLiteral,
  // while 0, false and '' become Literals.
  if (type == null) {
    return new (typeof stored === 'object' ? ObjectLiteral : Literal)(json, owner);
  }
  const kind = kinds.get(type);
  // An unlisted type such as 'Weather' still gets a node, and the DataSource receives the type as
  // its name.
  return kind ? new (nodes.get(kind))(json, owner) : new DataSource(json, owner, type);
}

// One node per place in the definition, whoever asks; in the editor, one per place and owner.
const per_owner = is_edit_mode();

/**
 * The cache ignores the owner passed by later calls, so with the plain key the first owner stays.
 * In the editor, the key keeps owners with different ids or types apart.
 */
const cache_key = (owner: AppNode) =>
  per_owner ? `expression_${owner.id?.() || 'no_id'}_${owner.type?.() || 'no_type'}` : 'expression';

nodes.add_generic('expression', (json: JSONNode, owner: AppNode) =>
  json.smart_cache(cache_key(owner), make, owner),
);
