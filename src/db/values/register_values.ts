import { ClientDBNode } from './ClientDBNode';
import { ClientDBObject } from './ClientDBObject';
import { ConcatList } from './ConcatList';
import * as class_names from './class_names';
import { Dynamic } from './Dynamic';
import { IntersectList } from './IntersectList';
import { ListWrapper } from './ListWrapper';
import { MinusList } from './MinusList';
import { NodeBase } from './NodeBase';
import { NodeList } from './NodeList';
import { SortedList } from './SortedList';
import { StaticList } from './StaticList';
import { StaticNode } from './StaticNode';
import { StaticObject } from './StaticObject';
import { TransformList } from './TransformList';
import { UniqueList } from './UniqueList';
import * as value_registry from './value_registry';

/** Runs once at start, before any database value is made. */
export function register_values(): void {
  value_registry.add(class_names.DYNAMIC, Dynamic);
  value_registry.add(class_names.LIST_WRAPPER, ListWrapper);
  value_registry.add(class_names.NODE_BASE, NodeBase);
  value_registry.add(class_names.STATIC_NODE, StaticNode);
  value_registry.add(class_names.STATIC_OBJECT, StaticObject);
  value_registry.add(class_names.STATIC_LIST, StaticList);
  value_registry.add(class_names.TRANSFORM_LIST, TransformList);
  value_registry.add(class_names.CONCAT_LIST, ConcatList);
  value_registry.add(class_names.INTERSECT_LIST, IntersectList);
  value_registry.add(class_names.MINUS_LIST, MinusList);
  value_registry.add(class_names.UNIQUE_LIST, UniqueList);
  value_registry.add(class_names.SORTED_LIST, SortedList);
  value_registry.add(class_names.NODE_LIST, NodeList);
  value_registry.add(class_names.CLIENT_DB_NODE, ClientDBNode);
  value_registry.add(class_names.CLIENT_DB_OBJECT, ClientDBObject);
}
