import { dehydrate_tree } from '@/db/hydrate';
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import type { AuthorValue, StoredJSON } from '@/lang/contracts/values';
import { is_record, map_values } from '@/u/shared/k_object';
import { S } from './json/shrinks';
import {
  type Predicate,
  type RawNode,
  raw_array_node,
  raw_child,
  raw_children,
} from './nodes/raw_utilities';

/** The expressions inside a stored one that pass, each before what it holds itself. */
export function expression_find_expressions(node: RawNode, passes: Predicate): RawNode[] {
  return parts(node).flatMap((part) => with_parts(part, passes));
}

/** The expressions of a stored one that pass: itself first, then those inside it. */
export function with_parts(node: RawNode, passes: Predicate): RawNode[] {
  const inside = expression_find_expressions(node, passes);
  return passes(node) ? [node, ...inside] : inside;
}

function parts(node: RawNode): RawNode[] {
  if (!is_record(node._raw)) return [];
  switch (node._raw[S.type]) {
    case undefined:
    case null:
      return raw_array_node(node);
    case 'Empty':
    case 'GeoAddress':
      return [];
    case 'TextExpression':
      return raw_children(node, S.entries);
    case 'Message':
      return [
        ...raw_children(node, S.properties),
        ...member(node, S.args),
        ...member(node, S.next),
      ];
    default:
      return [...raw_children(node, S.properties), ...member(node, S.next)];
  }
}

const member = (node: RawNode, key: string): RawNode[] => {
  const child = raw_child(node, key);
  return child ? [child] : [];
};

/** An evaluated value in the form of a stored expression; a symbolic result has that form already. */
export function create_reduced(value: AuthorValue, ktype_id?: string): StoredJSON {
  if (ktype_id === 'reduced') return value;
  return {
    [S.type]: 'Dehydrated',
    [S.properties]: { [S.val]: dehydrate_tree(value), [S.value_id]: ktype_id },
  };
}

const literal_types = new Map([
  ['string', 'text'],
  ['boolean', 'sys.bool'],
  ['number', 'number'],
]);

/** The data type of a literal, by the kind of the stored value. */
export const lit_eval_value = (kind: string): string | undefined => literal_types.get(kind);

/**
 * The expression with its texts, numbers and yes/no values as plain literals, which are read much
 * faster than recorded constants: for what is evaluated once per item of a list.
 */
export function with_plain_literals(stored: StoredJSON): StoredJSON {
  if (!is_record(stored)) return stored;
  if (stored[S.type] === 'Dehydrated' && !stored[S.next]) {
    const { val, value_id } = stored[S.properties];
    return lit_eval_value(typeof val) === value_id ? val : stored;
  }
  return map_values(stored, with_plain_literals);
}

/** Stands for a data source that nothing installed provides, so that the rest still evaluates. */
export const missing_datasource = (type: string): DatasourcePlugin => ({
  fields: () => [],
  field_names: {},
  get_unique_string() {},
  evaluate() {},
  get_ktype: () => 'null',
  get_runmode_ktype: () => 'null',
  display: () => `[missing: ${type}]`,
  check_for_errors: () => `Could not find ${type}`,
});
