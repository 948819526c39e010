/** Words and limits of the server's database pool. */

const operations_by_limit: Array<[milliseconds: number, operations: string]> = [
  [
    5000,
    'last_snapshot_time get_restore_history add_new_annotation get_id_counter delete_metadata2 list_plugins_by_count read_keys read_path read_paths write_changes2',
  ],
  [10000, 'get_plugin_count'],
  [20000, 'get_indexes get_long_running_operations cancel_long_running_operation list_changes'],
  [
    30000,
    'get_next_task snapshot delete_app_version restore_to copy_app_version remove_old_history bulk_clean_references',
  ],
  [
    40000,
    'upsert get search group_by aggregate aggregate_sql aggregate_sql_v2 percolate watch_search set_ttl mget evaluate_search check_next_run',
  ],
  [
    60000,
    'check_operation_state delete_app add_mapping build_concurrent_index clear_expired clean_app_references clean_deletions lookup_deletion_references',
  ],
];

/** Milliseconds by operation. */
export const QUERY_TIMEOUTS: Readonly<Record<string, number>> = Object.fromEntries(
  operations_by_limit.flatMap(([limit, operations]) =>
    operations.split(' ').map((operation) => [operation, limit]),
  ),
);

export const MULTI_UPSERT_MIN_EXP_BACKOFF_MS = 250;
export const MULTI_UPSERT_MAX_EXP_BACKOFF_MS = 4000;
export const MULTI_UPSERT_RETRY_WARN_THRESHOLD = 30;
export const MULTI_UPSERT_RETRY_SPEND_TIME_MS = 10;

/** The phone knows a query that timed out by the next three: the server sends the same texts. */
export const TIMEOUT_MSG = 'postgres_pool: query exceeded timeout';
export const QUERY_TOO_COMPLEX_MSG = 'query cost too high';
export const USER_REQUESTED_CANCEL_CODE = '57014';

export const POOL_QUERY_OVER_THRESHOLD_MSG = 'Pool query over threshold';
export const ZERO_CLIENTS_NO_SLOTS_MSG = 'postgres_pool: ready clients and empty clients at 0';
export const TIMEOUT_QUERY_MSG = 'postgres_pool: timing out query';
export const PG_CLIENT_ERR_MSG = 'Postgres pool: client got an unhandled error';
export const PG_CLIENT_ERR_PROPAGATED_MSG = 'destroying client that had an unhandled error';
export const PG_CLIENT_DESTRUCTION_ERR = 'Destroying client due to unexpected error';
export const PG_CLIENT_CANNOT_CONNECT_ERR = 'Postgres pool: unable to connect';
export const APP_ALREADY_EXISTS = 'App already exists, cannot copy';
export const SOURCE_DOES_NOT_EXIST = 'Source app does not exist';

/** SQLSTATE codes. */
export const RELATION_DOES_NOT_EXIST = '42P01';
export const INTERNAL_PROCEDURE_ERROR = 'XX000';
export const CONCURRENT_TRANSACTION_ERROR_CODE = '40001';
export const STRING_TOO_LONG_FOR_TSVECTOR = '54000';

export const mapping_error_regex = /MAPPING:(.*)/;

export const PERCOLATE_NAME = 'percolatedb';
export const USERDB_NAME = 'userdb';
export const APPSERVER_NAME = 'appserver';
export const MAGIC_POOL_READY_STRING = 'POOL_READY';
export const DEFAULT_QUERY_NAME = 'unnamed_query';
