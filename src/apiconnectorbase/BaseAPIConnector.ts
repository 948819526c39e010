/*
 * Turns the definitions of APIs into what an app asks of a service: data types, calls, login
 * providers and the reading of replies. A subclass supplies the raw definitions. Lists are made
 * from all of them, while a single type or call is found by its name alone: `api.call` for a
 * defined one, the API's id with a fixed ending for a user's profile. Answers are cached, partly
 * in fields and partly by wrapping methods in the static block at the end.
 */
import { ExternalService, keep_calls } from '@/external/ExternalService';
import { make_text_stream_ktype } from '@/external/streams/text_stream_ktype';
import { get_ktypes_from_call } from '@/external/values/get_ktypes_from_call';
import type { ApiCallDefinition, ApiDefinition } from '@/lang/contracts/api_definition';
import type { KtypePlugin } from '@/lang/contracts/ktype';
import type { CallReply, CallRequest } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { handle_request_failures } from '@/shared/external_api_utilities';
import { autorun_cache } from '@/u/shared/async/autorun_cache';
import { AUTORUN, cached } from '@/u/shared/cached';
import { OwnerError, UnexpectedError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import { get_call_from_raw, ids_in_order } from './call_classes';
import { get_error_message } from './error_messages';
import { make_profile_call, make_profile_ktype } from './user_profile';

/**
 * Both are endings: the API `people` has the call `people_oauth_user_data_call` and the type
 * `people_oauth_profile`. Cutting off the ending's length gives the id back.
 */
const USER_CALL = '_oauth_user_data_call';
const PROFILE = '_oauth_profile';
const TEXT_STREAM = 'text_stream';
/** The editor's. */
const TEST_CALL = 'TestAPICall';

type Listed = [id: string, call: ApiCallDefinition];

/**
 * The service through which an app calls the APIs that its author has defined. Those that extend it
 * tell where the definitions are, and its names. Definitions are only read: what they lack is added to
 * copies.
 */
export abstract class BaseAPIConnector extends ExternalService {
  /** Begins the ids of profile types and login providers. */
  abstract readonly BASE: string;
  /** Begins what the app's owner reads. */
  abstract readonly plugin_name: string;
  /** Begins the names of fields in stored data types. */
  abstract readonly key_prefix: string;

  /**
   * Made once for each service, so `values` and `single_ktype` give the same object.
   */
  readonly _initial_values = { [TEXT_STREAM]: make_text_stream_ktype() };
  override readonly keys = {};
  override readonly dynamic_calls = true;
  readonly do_not_report_error = true;
  /** The address of a call comes whole from its definition. */
  readonly base_url = () => '';

  abstract get_all_apis(): Record<string, ApiDefinition>;
  /**
   * Throws until a subclass overrides it. `get_single_call` comes here for names like
   * `books.find`, and to the next method for those of profiles.
   */
  get_single_call_raw(_api_id: string, _call_id: string): ApiCallDefinition | undefined {
    throw new UnexpectedError('should be overwritten in subclass');
  }
  get_oauth_call_data_raw(_api_id: string): ApiDefinition | undefined {
    throw new UnexpectedError('should be overwritten in subclass');
  }

  // What the definitions hold.

  private with_login(): Array<[id: string, api: ApiDefinition]> {
    return Object.entries(this.get_all_apis()).filter(([, { auth }]) => auth === 'oauth2_user');
  }
  /**
   * Flattens the APIs into pairs such as `books.find` and its call. Each call is copied along with
   * the id and name of its API, so that later steps needn't look that up.
   */
  private all_calls(): Listed[] {
    return Object.entries(this.get_all_apis()).flatMap(([api_id, api]) =>
      Object.entries(api.calls ?? {}).map(([id, call]): Listed => {
        const publish_as = call.publish_as ?? 'data';
        return [`${api_id}.${id}`, { ...call, publish_as, api_human: api.human, api_id }];
      }),
    );
  }
  _get_sorted_list(kind: 'data' | 'action'): string[] {
    return ids_in_order(this.all_calls(), kind);
  }

  // Data types.

  override readonly public_values = autorun_cache((): string[] => {
    // A call that isn't initialized yet, or has `no_types`, offers none of its types. The text
    // stream is offered even when there are no APIs.
    const seen = this.all_calls().filter(([, call]) => call.initialized && !call.no_types);
    return [...seen.flatMap(([, { types }]) => Object.keys(types ?? {})), TEXT_STREAM];
  });
  override readonly values = autorun_cache((): Record<string, KtypePlugin> => {
    const values: Record<string, KtypePlugin> = {};
    for (const [id, api] of this.with_login()) values[`${id}${PROFILE}`] = make_profile_ktype(api);
    for (const [id, api] of Object.entries(this.get_all_apis())) {
      get_ktypes_from_call(id, api, values, this.key_prefix);
    }
    // The built-in type is spread last, so a defined one of the same name can't take its place.
    return { ...values, ...this._initial_values };
  });
  override single_ktype(name: string): KtypePlugin | undefined {
    if (name.endsWith(PROFILE)) {
      const api = this.get_oauth_call_data_raw(name.slice(0, -PROFILE.length));
      return api && make_profile_ktype(api);
    }
    if (name === TEXT_STREAM) return this._initial_values[TEXT_STREAM];
    // A name may go on after the two parts that lead to its call: `books.find.author` is looked up
    // in `books.find`. The call is then handed on as the only one of an API, which spares working
    // through the others.
    const call = this.get_single_call(name.split('.', 2).join('.'));
    const values: Record<string, KtypePlugin> = {};
    if (call) get_ktypes_from_call(name, { calls: { call } }, values, this.key_prefix);
    return own(values, name);
  }

  // Calls.

  override readonly public_calls = autorun_cache(() => this._get_sorted_list('data'));
  override readonly action_calls = autorun_cache(() => this._get_sorted_list('action'));
  override readonly user_calls = autorun_cache(() =>
    this.with_login().map(([id]) => `${id}${USER_CALL}`),
  );
  /**
   * With `BASE` as `apiconnector2`, the API `people` gets the id `apiconnector2-people`.
   * `APIConnector` gives its authenticator an id of the same form, so a change here concerns both.
   */
  override readonly oauth_providers = autorun_cache(() =>
    this.with_login().map(([id, { human }]) => ({
      id: `${this.BASE}-${id}`,
      display: `API - ${human}`,
    })),
  );
  override readonly calls = autorun_cache((): Record<string, AuthorValue> => {
    const profile_calls = this.user_calls().map((name) => [name, this.get_single_call(name)]);
    const calls = this.all_calls().map(([id, call]) => [id, call]);
    return Object.fromEntries([...profile_calls, ...calls]);
  });
  /** The definition of a call; of a user's profile, the class. */
  get_single_call(name: string): AuthorValue {
    if (name === TEST_CALL) return undefined;
    if (name.endsWith(USER_CALL)) {
      const api_id = name.slice(0, -USER_CALL.length);
      const api = this.get_oauth_call_data_raw(api_id);
      return api && make_profile_call(this, api_id, api);
    }
    const [api_id = '', call_id = ''] = name.split('.');
    return this.get_single_call_raw(api_id, call_id);
  }
  override get_call_class(name: string): AuthorValue {
    const found = this.get_single_call(name);
    // A profile call is a class already, and a missing call stays undefined. Only a plain
    // definition still has to be made into a class.
    if (!found || name.includes(USER_CALL) || name === TEST_CALL) return found;
    const [, call_id = ''] = name.split('.');
    return get_call_from_raw(call_id, found, this.plugin_name, this.BASE);
  }
  override get_call(name: string) {
    const call = this._instantiate_call(name, this.get_call_class(name));
    // A missing call is an error in the running app only. In the editor, and for profiles, the
    // caller gets the empty result and has to deal with it.
    if (call || name.includes(USER_CALL) || or_throw().is_edit_mode()) return call;
    throw new OwnerError('missing call', {
      display: `${this.plugin_name} error: the call ${name} is missing, please reinitialize your calls.`,
      is_for_owner: true,
    });
  }

  // Replies.

  override handle_request_failures(error: unknown): unknown {
    return handle_request_failures(error);
  }
  override get_error_message(reply: CallReply, call?: AuthorValue): string | null {
    return get_error_message(reply, call, false);
  }
  /**
   * Gives the bare body, unless the call asks for headers, wraps errors or streams: then the body
   * stands one level deeper, beside the reply's headers. Whoever reads the data has to go by the
   * same three flags.
   */
  override response_to_data(
    request: CallRequest,
    reply: CallReply,
    data_type?: string | null,
    call?: AuthorValue,
  ): AuthorValue {
    const body = super.response_to_data(request, reply, data_type, call, call?.wrap_error);
    const has_more = call?.get_headers || call?.wrap_error || call?.is_stream;
    return has_more ? { body, headers: reply.headers } : body;
  }

  /**
   * Runs once, as the class is defined and before there are instances. The methods call each other
   * through `this`, so `get_call_class` also reaches the cached `get_single_call`. A subclass that
   * overrides one of these methods gets it without the cache.
   */
  static {
    const { prototype } = BaseAPIConnector;
    const kept = cached({ type: AUTORUN });
    prototype.single_ktype = kept('single_ktype', prototype.single_ktype);
    prototype.get_single_call = kept('get_single_call', prototype.get_single_call);
    prototype.get_call_class = kept('get_call_class', prototype.get_call_class);
    prototype.get_call = keep_calls(prototype.get_call);
  }
}
