import type { DB } from '@/db/db';
import { ListWrapper } from './ListWrapper';
import type { NodeBase } from './NodeBase';

/** The list that a field of a thing holds. */
export class NodeList extends ListWrapper {
  constructor(node: NodeBase) {
    super(node.db, { t: 'NodeList', id: node.parent_id(), field: node.path() });
  }

  static override rehydrate(db: DB, key: string): ListWrapper {
    return new NodeList(db.get_node(key));
  }
}
