/** Names that every object carries: an id made from a text is never one of them. */
export const PROTECTED_KEYS: ReadonlySet<string> = new Set([
  'constructor',
  '__defineGetter__',
  '__defineSetter__',
  'hasOwnProperty',
  '__lookupGetter__',
  '__lookupSetter__',
  'isPrototypeOf',
  'propertyIsEnumerable',
  'toString',
  'valueOf',
  '__proto__',
  'toLocaleString',
]);

/** Further names that an id made from a text never is: the definition gives them a meaning. */
export const KESTRO_RESERVED_KEYS: ReadonlySet<string> = new Set([
  'type',
  'id',
  '_id',
  'length',
  '__obj_marker__',
  'phone_number',
]);

/** A key that stored records may carry and readers drop. */
export const OBJECT_MARKER = '__obj_marker__';

/** Never listed among the children of a place in the definition. */
export const INVISIBLE_KEYS: ReadonlySet<string> = new Set(['length', OBJECT_MARKER]);

/** In lower case; no page, mobile view or reusable element may take them. */
export const PROTECTED_WEB_PAGE_NAMES: ReadonlySet<string> = new Set(['index', 'reset_pw', '404']);

/** Beginnings of the paths that the editor still writes while it writes conflict data only. */
export const CONFLICT_PATHS: readonly string[] = [
  'settings.client_safe.uid_counter',
  'uid_counter',
  'conflicts',
  'conflicts_theirs_version_name',
  'conflicts_undo_snapshot_id',
  'merge_changes',
  'no_merge_changes',
  'merge_changes_complete',
  '_index',
  'screenshot',
];

/** Begins the names of the built-in static data types. */
export const STATIC_TYPE_PREFIX = 'static.';

/** Where the mobile views lie. */
export const MOBILE_VIEWS_PREFIX = 'mobile_views';
