import type { AuthorValue, EvaluationResult, StoredJSON } from './values';

export interface FrozenState {
  has_key(key: string): boolean;
  get(key: string): AuthorValue;
  set(key: string, value: AuthorValue): void;
  trust(key: string): void;
  is_trusted(key: string): boolean;
}

/** Each context-bound value has a twin, suffix `_ktype`, that gives the id of its data type. */
export interface DataSources {
  current_user?: DataSource;
  page_data?: DataSource;
  page_data_ktype?: DataSource<string>;
  current_page_item?: DataSource;
  current_page_item_ktype?: DataSource<string | null | undefined>;
  injected_value?: DataSource;
  injected_value_ktype?: DataSource<string>;
  get_wf_param?: DataSource;
  [name: string]: DataSource | undefined;
}

/** Gets the evaluated properties of the expression that asks, by field name, and the expression. */
export type DataSource<T = AuthorValue> = (
  properties?: Record<string, AuthorValue>,
  context?: EvalContext,
  stored?: StoredJSON,
) => T;

/** What every evaluation is passed. A workflow run and other callers add members of their own. */
export interface EvalContext {
  element?: AuthorValue;
  datasources?: DataSources;
  random_seed?: string | number;
  random_generator?: AuthorValue;
  frozen_state?: FrozenState;
  reduce_mode?: boolean;
  /** While reducing: the results of the properties evaluated so far, by stored expression. */
  reduced_parts?: Map<StoredJSON, EvaluationResult>;
  object_id?: string;
  duplicated_from_context?: string;
  duplicated_at?: string;
  is_in_partial?: boolean;
  on_property_evaluation?: (name: string, value: AuthorValue) => void;
  /** What is evaluated becomes markup of a page. */
  becomes_markup?: boolean;
  advanced_search?: boolean;
  is_api?: boolean;
  in_pageservice?: boolean;
  _current_date_time?: Date;
  [member: string]: AuthorValue;
}
