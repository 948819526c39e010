/*
 * Fills the value registry with the classes of database values, each under its name from
 * class_names. An entry is a function that returns the class, so the imported class is read when
 * that function is called and not while the table is built.
 */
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
  // The keys are computed from the constants. If two constants held the same text, the later entry
  // would replace the earlier one at run time, and one class could no longer be found by its name.
  value_registry.offer({
    [class_names.DYNAMIC]: () => Dynamic,
    [class_names.LIST_WRAPPER]: () => ListWrapper,
    [class_names.NODE_BASE]: () => NodeBase,
    [class_names.STATIC_NODE]: () => StaticNode,
    [class_names.STATIC_OBJECT]: () => StaticObject,
    [class_names.STATIC_LIST]: () => StaticList,
    [class_names.TRANSFORM_LIST]: () => TransformList,
    [class_names.CONCAT_LIST]: () => ConcatList,
    [class_names.INTERSECT_LIST]: () => IntersectList,
    [class_names.MINUS_LIST]: () => MinusList,
    [class_names.UNIQUE_LIST]: () => UniqueList,
    [class_names.SORTED_LIST]: () => SortedList,
    [class_names.NODE_LIST]: () => NodeList,
    [class_names.CLIENT_DB_NODE]: () => ClientDBNode,
    [class_names.CLIENT_DB_OBJECT]: () => ClientDBObject,
  });
}
