/** The logged-out user: a thing that the database answers itself. */
export const NO_USER = 'no_user';
export const NO_SEARCH_PATH = 'no_search_path';
export const ADMIN_USER_ID = 'admin_user';
export const NON_AUTHENTICATED_USER_ID = 'non_authenticated_user';
export const DATA_PANEL_SEARCH_FAKE_EVAL_NODE = '<data admin panel>';

/** The most results that one range of a server search asks for. */
export const MAX_SEARCH_CHUNK = 400;
/** The most groups that one server call asks for. */
export const MAX_GROUPING_CALL = 100;
/** Stands for every item; start and count of a read never exceed it together. */
export const ALL_MAX = 10 ** 12;
export const ARCHIVED_DB_COUNT = -2;
export const BATCH_SIZE = 100;

/** The third answer to whether a local change alters loaded results. */
export const DONT_KNOW = 'dontknow';

/** Fields of these types are tested on the phone: the server can't search by them. */
export const NO_DB_CONSTRAINTS: readonly string[] = [
  'list.date_range',
  'list.number_range',
  'list.geographic_address',
];

/** What can be worked out of a list of numbers. */
export const TOTALS = ['sum', 'product'] as const;
/** Of a list of dates, too. */
export const MIDDLES = ['average', 'median', 'min', 'max'] as const;
export type ListFigure = (typeof TOTALS | typeof MIDDLES)[number];
export const SUPPORTED_AGGREGATIONS: readonly string[] = ['count', ...TOTALS, ...MIDDLES];
/** These need a time zone. */
export const CALENDAR_GROUPINGS: readonly string[] = ['day', 'month'];
export const BUCKET_GROUPINGS: readonly string[] = ['bucket', ...CALENDAR_GROUPINGS];

/** Type names of the platform's own data types. */
export const SYSTEM_TYPE_IDS = {
  MAGIC_LINK: 'magic_link',
  PW_RESET: 'password_reset',
  CONFIRMATION_EMAIL: 'confirmation email entry',
  STRIPE_ORDER: 'Order',
  STRIPE_SUBSCRIPTION_ORDER: 'SubscriptionOrder',
  IAP_TRANSACTION: 'IapTransaction',
} as const;

/** States of one range of a plan's results. */
export const range_states = {
  LOADING: 'loading',
  AVAILABLE: 'available',
  ERROR: 'error',
  NOT_STARTED: 'not_started',
  DELETED: 'deleted',
  PAST_END: 'past_end',
  OFFLINE: 'offline',
} as const;

/** Why a server search runs. */
export const SearchSituation = {
  InitialSearch: 'initial search',
  Invalidation: 'invalidation',
  Unknown: 'unknown',
} as const;

/** The `_class` of a list's JSON form. */
export const LIST_WRAPPER_CLASS_NAME = 'ListWrapper';

/**
 * Key parts of the device's store. Each follows the app's name and version, but for
 * `ASSET_ENTRY`, which begins a key.
 */
export const LOCAL_STORAGE_PREFIXES = {
  KESTRO_THING: 'kestro_thing_',
  RESULT_DEP_ENTRY: 'res_dep_',
  RESULT_CACHE_ENTRY: 'res_cache_',
  VIEW_COUNT_ENTRY: 'view_count_',
  OWNING_VIEW_ENTRY: 'owning_view_',
  ASSET_ENTRY: 'asset_',
} as const;

/** Thrown by the server's query pipeline only. */
export class RetryError extends Error {}
export const REDIS_ONLY = 'redis-only';
export const REDIS_AND_POSTGRES = 'redis-and-postgres';
export const POSTGRES_AUTOINDEX_KEY = 'postgres_auto_index';
export const CUSTOM_TABLE_NAME_REGEX = /^custom\$0/;
