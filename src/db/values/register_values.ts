import { ClientDBNode } from './ClientDBNode';
import { ClientDBObject } from './ClientDBObject';
import * as class_names from './class_names';
import { Dynamic } from './Dynamic';
import { ListWrapper } from './ListWrapper';
import { NodeBase } from './NodeBase';
import { StaticList } from './StaticList';
import { StaticNode } from './StaticNode';
import { StaticObject } from './StaticObject';
import * as value_registry from './value_registry';

/** Runs once at start, before any database value is made. */
export function register_values(): void {
  value_registry.add(class_names.DYNAMIC, Dynamic);
  value_registry.add(class_names.LIST_WRAPPER, ListWrapper);
  value_registry.add(class_names.NODE_BASE, NodeBase);
  value_registry.add(class_names.STATIC_NODE, StaticNode);
  value_registry.add(class_names.STATIC_OBJECT, StaticObject);
  value_registry.add(class_names.STATIC_LIST, StaticList);
  value_registry.add(class_names.CLIENT_DB_NODE, ClientDBNode);
  value_registry.add(class_names.CLIENT_DB_OBJECT, ClientDBObject);
}
