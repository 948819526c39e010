import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { UnexpectedError } from '@/u/shared/errors';
import { is_record, map_values } from '@/u/shared/k_object';

/** Elements that stand alone are no lists, and attributes are left out. */
function simplify(node: AuthorValue): AuthorValue {
  if (Array.isArray(node)) return node.length === 1 ? simplify(node[0]) : node.map(simplify);
  if (!is_record(node)) return node;
  const { $: _attributes, ...elements } = node;
  return map_values(elements, simplify);
}

/** A record of what an XML text holds. The app's server reads it. */
export function xml_to_json(text: string): AuthorValue {
  const { call_host } = or_throw();
  if (!call_host) throw new UnexpectedError('Only the app’s server reads XML');
  return simplify(call_host.parse_xml(text));
}
