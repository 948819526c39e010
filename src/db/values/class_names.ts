/** Names of the database value classes in the value registry. */
export const DYNAMIC = 'Dynamic';
/**
 * StaticNode passes this name to value_registry.is to tell a list from other data. The constants
 * are also spread into db_values, so renaming one here renames a member there too.
 */
export const LIST_WRAPPER = 'ListWrapper';
export const NODE_BASE = 'NodeBase';
export const STATIC_NODE = 'StaticNode';
export const STATIC_OBJECT = 'StaticObject';
export const STATIC_LIST = 'StaticList';
export const TRANSFORM_LIST = 'TransformList';
export const CONCAT_LIST = 'ConcatList';
export const INTERSECT_LIST = 'IntersectList';
export const MINUS_LIST = 'MinusList';
export const UNIQUE_LIST = 'UniqueList';
export const SORTED_LIST = 'SortedList';
export const NODE_LIST = 'NodeList';
export const CLIENT_DB_NODE = 'ClientDBNode';
export const CLIENT_DB_OBJECT = 'ClientDBObject';
