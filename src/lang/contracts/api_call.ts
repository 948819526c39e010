import type { SeedRecord } from '@/u/shared/ids';
import type { AuthorValue, StoredJSON } from './values';
import type { ClientState } from './workflow_start';

/*
 * A call to an outside service that the app's server makes for a phone: POST
 * "server://apiservice/doapicallfromserver". A member without a value is left out. "Dehydrated" is a
 * value's plain form (`db/hydrate`). A reply that streams is described in `./stream`.
 */

type Dehydrated = AuthorValue;

export interface ProxyCallRequest {
  timezone_string: string;
  service_name: string;
  version?: string;
  call_name: string;
  /** The value that the call is asked about. */
  prev?: Dehydrated;
  properties?: Record<string, Dehydrated>;
  authentication?: AuthorValue;
  call_location: CallLocation;
  serialized_context:
    | SerializedContext
    /** The call's properties need no check. */
    | { skip_property_security: true }
    | { error_serializing_context: true };
  /** Milliseconds since the epoch: the same for all calls of a run of the app. */
  page_load_time: number;
  /** "edit" in the editor. */
  app_last_change: string;
  /** Asks for `properties` in the reply. */
  ret_properties: true;
}

/** Where the call is read: by this the server finds the same expression in its own definition. */
export interface CallLocation {
  /** The stored expression. */
  _raw?: StoredJSON;
  /** The path in the definition of the node that is evaluated: its expression is there or below. */
  current_eval_node?: string;
  page_name?: string;
  page_id?: string;
}

/** What the app's server needs of a context to evaluate expressions in it. */
export interface SerializedContext {
  client_state: ClientState;
  element_id?: string;
  uid_generator?: SeedRecord;
  random_seed?: string | number;
  /** Milliseconds since the epoch. */
  current_date_time: number;
  /** Minutes from local time to UTC, and the zone's name. */
  timezone_offset: number;
  timezone_string: string;
  inputs_must_be_valid?: boolean;
  advanced_search?: boolean;
  /** The constraint of a search that is evaluated on the device. The name is spelt so by all. */
  constraint_messsage?: string;
  /** By the parameter's id. */
  current_wf_params?: Record<string, Dehydrated>;
  event_id?: string;
}

export interface ProxyCallReply {
  /** What the call gave, as its `extract_data` made it. */
  ret: AuthorValue;
  /** Those that the server has made the call with. */
  properties: Record<string, Dehydrated>;
}
