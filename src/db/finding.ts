/*
 * Turns requests for things into query nodes wrapped in a ListWrapper, which does the reading
 * later. Searches nest their nodes from the inside out, while literal lists carry their stored
 * items in a single Static node. Fetching by keys builds on the same search and is the one path
 * here that reads at once, pausing between tries. Searches for users also leave out administrator
 * ids, which are put together from app, version and temporary database.
 */
import { ADMIN_USER_ID } from '@/constants/db';
import { LIVE_VERSION, TEST_VERSION } from '@/constants/locations';
import { UNIQUE_ID } from '@/constants/special_keys';
import { SECOND_MS } from '@/constants/time';
import type { AuthorValue } from '@/lang/contracts/values';
import { get_current_eval_node } from '@/lang/evaluation/eval_node_state';
import type { AppNode } from '@/lang/nodes';
import { or_throw } from '@/lib';
import { get_db_version } from '@/locations';
import { pause } from '@/u/shared/async/k_fiber';
import { UnexpectedError } from '@/u/shared/errors';
import { inspect } from '@/u/shared/inspect';
import type { DB, QueryNode } from './db';
import { array_to_ids } from './db_utils';
import type { SortSpec } from './in_memory/sorting';
import { plain_constraints } from './query_utils';
import type { SearchConstraint } from './search_constraints';
import { ListWrapper } from './values/ListWrapper';

/** The things of the type that meet the constraints. Nothing is read yet. */
export function find(
  db: DB,
  type: string,
  constraints: SearchConstraint[] | null = [],
  sorts_list: SortSpec[] | null = [],
  search_path?: string,
): ListWrapper {
  // The defaults cover only undefined, so null is caught here and by the length check on the
  // sorts.
  const wanted = plain_constraints(type, constraints ?? []);
  if (type === 'user') wanted.push(...only_people(db));
  let query: QueryNode = { t: 'All', type };
  if (wanted.length) query = { t: 'Filter', constraints: wanted, prev: query };
  // With both constraints and sorts the result is Sort over Filter over All; an empty step gets no
  // node.
  if (sorts_list?.length) query = { t: 'Sort', sorts_list, prev: query };
  const list = new ListWrapper(db, query);
  // The given path stands in only when no node is being evaluated.
  if (search_path && !get_current_eval_node()) {
    list._creation_eval_node = { serialize: () => search_path } as unknown as AppNode;
  }
  return list;
}

/** Neither visitors who never signed up nor the app's own administrators are found. */
function only_people(db: DB): SearchConstraint[] {
  const { appname } = db;
  // The first id includes the temporary database, the next two do not, so the same id may occur
  // twice.
  const administrators = [
    db.get_admin_user_id(),
    get_admin_user_id({ appname, app_version: LIVE_VERSION }),
    get_admin_user_id({ appname, app_version: TEST_VERSION }),
    ADMIN_USER_ID,
  ];
  return [
    { key: 'user_signed_up', constraint_type: 'equals', value: true },
    ...administrators.map((value) => ({ key: UNIQUE_ID, constraint_type: 'not equal', value })),
  ];
}

export function get_admin_user_id(options?: {
  appname: string;
  app_version: string;
  temp_db?: string;
}): string {
  const lib = options ? undefined : or_throw();
  const appname = options?.appname ?? lib?.appname();
  const app_version = options?.app_version ?? lib?.app_version() ?? '';
  // With options, a missing temp_db stays missing and is not taken from the running app.
  const temp_db = options ? options.temp_db : lib?.temp_db();
  const parts = [ADMIN_USER_ID, temp_db, appname, get_db_version(app_version)];
  // Empty parts leave no stray underscore: temp_db "t1" and appname "shop" add "_t1_shop", without
  // temp_db just "_shop".
  return parts.filter(Boolean).join('_');
}

/** For the server, which may see a thing a moment later than it was written. */
export function retrieve(db: DB, type: string, keys: Record<string, AuthorValue>): AuthorValue {
  const constraints = Object.entries(keys).map(([key, value]) => {
    // 0, false and empty text pass; only null and undefined are refused.
    if (value != null) return { key, value, constraint_type: 'equals' };
    throw new UnexpectedError(`retrieve: value cannot be null for key ${key}`);
  });
  const list = find(db, type, constraints);
  // Five reads with four pauses between them; the fifth miss throws without waiting again.
  for (let attempts_left = 5; ; pause(SECOND_MS, 'db retrieve attempt cooldown')) {
    const [first] = list.get_children(0, 1);
    if (first) return first;
    if (!--attempts_left) throw new UnexpectedError(`Retrieve failed for ${type}`, { keys });
  }
}

export function static_list(db: DB, ktype_id: string, values?: AuthorValue[] | null): ListWrapper {
  // Checked before the conversion, which already needs a type and an array.
  check_list(ktype_id, values ?? []);
  return static_list_from_ids(db, ktype_id, array_to_ids(ktype_id, values ?? []));
}

export function static_list_from_ids(
  db: DB,
  ktype_id: string,
  ids?: AuthorValue[] | null,
): ListWrapper {
  check_list(ktype_id, ids ?? []);
  return new ListWrapper(db, { t: 'Static', data: ids ?? [], ktype_id });
}

function check_list(ktype_id: string, items: unknown): void {
  if (!ktype_id) throw new UnexpectedError('Value id is required', { ktype_id });
  if (Array.isArray(items)) return;
  throw new UnexpectedError('Bad array', {
    array_type: typeof items,
    array_str: inspect(items),
    ktype_id,
  });
}
