import type { AuthorValue } from '@/lang/contracts/values';
import type { JSONBase } from './JSONBase';
import { RuntimeJSON } from './RuntimeJSON';
import { shrink_object } from './shrinks';

/** A node over a value of our own, at the place of `node`. The tree itself keeps what it has there. */
export function VirtualJSON(node: JSONBase, value: AuthorValue): RuntimeJSON {
  return new RuntimeJSON(
    shrink_object(value),
    node.parent(),
    node._name(),
    node.root(),
    node.appname(),
    node.app_version(),
  );
}
