/*
 * Turns the stored definition of a plugin into a service that the runtime can ask for calls, data
 * types, keys, elements, events and actions. The constructor settles name, version and behaviour;
 * the rest is worked out when first asked for. Calls, types and keys start from `get_api()`, a
 * parsed copy that is kept, whereas elements, events and actions are made from `raw` in one pass.
 * When the definition uses the `oauth2_user` login, a profile call, a profile type and a login
 * provider are added to what it describes itself.
 */
import { get_call_from_raw, ids_in_order } from '@/apiconnectorbase/call_classes';
import { get_error_message } from '@/apiconnectorbase/error_messages';
import { make_profile_ktype } from '@/apiconnectorbase/user_profile';
import { ExternalCall } from '@/external/ExternalCall';
import { ExternalService } from '@/external/ExternalService';
import { get_ktypes_from_call } from '@/external/values/get_ktypes_from_call';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { ApiCallDefinition, ApiDefinition } from '@/lang/contracts/api_definition';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { EventDefinition } from '@/lang/contracts/event';
import type { KtypePlugin } from '@/lang/contracts/ktype';
import type { PluginDefinition } from '@/lang/contracts/plugin_definition';
import type { Authenticator, CallReply, CallRequest } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { api_type } from '@/lang/ktype_ids';
import { get_plugin_id } from '@/lang/plugin_names';
import { owner_warn } from '@/logger';
import { make_action_definition, make_element_action } from '@/plugins/actions';
import { AsyncAnswers } from '@/plugins/async_answers';
import { make_authenticator } from '@/plugins/authenticators';
import { make_element_definition } from '@/plugins/elements';
import { get_keys, type Keys } from '@/plugins/keys';
import { PluginCode } from '@/plugins/PluginCode';
import { get_pv, LATEST_VERSION, type PluginApi } from '@/plugins/plugin_api_versions';
import { handle_request_failures } from '@/shared/external_api_utilities';
import { autorun_cache } from '@/u/shared/async/autorun_cache';
import { deep_copy, json_parse, own } from '@/u/shared/k_object';
import { own_table } from '@/u/shared/on_demand';

export { create_code, extract_code, get_plugin_execution_time } from '@/plugins/code';
export { property_uses_default } from '@/plugins/fields';
export {
  can_use_message,
  get_ListProperties,
  PREDEFINED_KTYPE_TYPES,
} from '@/plugins/public_values';
export { get_keys };

/** Characters that the code of a server action, and its list of packages, may have. */
export const MAX_LENGTH_SERVER_SIDE = 2_000_000;
export const MAX_LENGTH_PACKAGE = 500_000;
/** Begins the names of fields in the data types of calls. */
export const api_key_prefix = '_p_';

/**
 * Also the id of the profile call in `calls()`. A call with this id in the definition would take
 * its place there, as the definition's own calls are spread last.
 */
const USER_CALL = 'oauth_user_data_call';
const PROFILE = 'oauth_profile';

interface Definitions {
  elements: Record<string, ElementDefinition>;
  events: Record<string, EventDefinition>;
  actions: Record<string, ActionDefinition>;
}

/** An installed plugin: a service whose calls, types, elements and actions its definition describes. */
export class ThirdPartyPluginWrapper extends ExternalService {
  /**
   * The id that the app uses, such as `stars_current` for a plugin under test; `get_plugin_id`
   * gives the plain id.
   */
  override readonly name: string;
  /** "current" while the plugin is tested. */
  override readonly version: string;
  /**
   * Stays as it was given: `read_api` parses and changes a copy.
   */
  readonly raw: PluginDefinition;
  override readonly human: string;
  /** How the runtime behaves for the version that the plugin was written for. */
  readonly pv: PluginApi;
  private readonly packages: Record<string, unknown>;
  /**
   * Unset until `mobileLibraries` is first read.
   */
  private own_packages?: Record<string, unknown>;

  readonly code: PluginCode;
  /** What asynchronous work of the code of elements has given. */
  readonly answers = new AsyncAnswers();

  override readonly dynamic_calls = true;
  readonly base_url = () => '';
  /**
   * Initialisers of fields run after `super()` and before the rest of the constructor, so what
   * `get_api()` stores during construction isn't reset by this one.
   */
  _processed_raw_api: ApiDefinition | undefined = undefined;
  _processed_raw_elements: Definitions | undefined = undefined;

  /**
   * The order matters. `marked` needs the version and `read_api` the name, so both are set before
   * `human`; `find_behaviour` puts `human` into its warning. A definition without a name of its
   * own has its API read here, so a broken text in `types` then throws already while the plugin is
   * constructed.
   */
  constructor(
    name: string,
    version: string,
    raw: PluginDefinition,
    mobile_libraries: Record<string, unknown> = {},
  ) {
    super();
    this.name = name;
    this.version = version;
    this.raw = raw;
    // With no `raw.human`, an API named "Catalogue" and version "current" this gives "Catalogue
    // (testing)". An empty `raw.human` counts as given, since `??` passes over null and undefined
    // alone.
    this.human = this.marked(raw.human ?? this.get_api().human ?? '');
    this.pv = this.find_behaviour();
    this.packages = mobile_libraries;
    this.code = new PluginCode(this);
  }

  /** The packages that the plugin's code may use on a phone: what it writes there is for itself. */
  get mobileLibraries(): Record<string, unknown> {
    // Made once and kept, so that what the plugin's code writes is still there at the next read.
    this.own_packages ??= own_table(this.packages);
    return this.own_packages;
  }
  get_plugin_api_version(): string {
    // Missing, empty and 0 all become "0"; a number such as 99 becomes the text "99".
    return String(this.raw.dependencies?.plugin_api_version || '0');
  }
  /**
   * An unknown version doesn't stop the plugin: the owner is warned and the newest behaviour is
   * used.
   */
  private find_behaviour(): PluginApi {
    const version = this.get_plugin_api_version();
    const known = get_pv(version);
    if (known) return known;
    owner_warn('unknown plugin API version', {
      display: `The plugin ${this.human} was written for version ${version} of the plugin API, which this app doesn't know. It is taken for the newest one.`,
    });
    return get_pv(LATEST_VERSION) as PluginApi;
  }
  override is_testing(): boolean {
    return this.version === 'current';
  }
  private marked(text: string): string {
    return this.is_testing() ? `${text} (testing)` : text;
  }

  // Keys.

  has_html_header(): boolean {
    // A header with an empty snippet counts as none here, though `get_html_header` still gives it.
    return !!this.raw.html_header?.snippet;
  }
  get_html_header(): PluginDefinition['html_header'] {
    return this.raw.html_header;
  }
  override get_keys(): Keys {
    const { html_header, shared_keys } = this.raw;
    // This is the imported function, not the method itself. The authenticator then adds its keys
    // to the same object in place, so the object must be the one that is returned. It is built
    // anew for each call.
    const keys = get_keys(this.get_api(), html_header, shared_keys);
    this.get_authenticator().add_generic_authenticator_keys?.(keys);
    return keys;
  }
  /** For code: a phone knows only those that are no secret. */
  get_keys_for_context(): Record<string, AuthorValue> {
    // Keyed by caption, as in "App (shared headers)", not by the name that `get_key` takes. Of two
    // keys with the same caption the later one remains.
    const values = Object.entries(this.get_keys()).map(([name, { caption = '' }]) => [
      caption,
      this.get_key(name),
    ]);
    // Drops null and undefined; an empty text stays.
    return Object.fromEntries(values.filter(([, value]) => value != null));
  }

  // Calls.

  /** A copy of the definition's, whose parts are no longer texts. */
  get_api(): ApiDefinition {
    // Callers share this one object, and `calls` writes into its entries, so a change to it is
    // seen everywhere.
    this._processed_raw_api ??= this.read_api();
    return this._processed_raw_api;
  }
  private read_api(): ApiDefinition {
    const api = deep_copy({}, this.raw.plugin_api ?? {}) as NonNullable<
      PluginDefinition['plugin_api']
    >;
    const plugin_id = get_plugin_id(this.name);
    for (const call of Object.values(api.calls ?? {})) {
      const { types, data_container } = call;
      if (types && typeof types === 'string') {
        // Under test the ids of types must carry the name that the app uses: with `stars_current`,
        // each `stars` in the text becomes `stars_current`. It is done before parsing, so keys and
        // values are both reached.
        const named = this.is_testing() ? types.replaceAll(plugin_id, this.name) : types;
        call.types = json_parse(named) as ApiCallDefinition['types'];
      }
      if (data_container && typeof data_container === 'string') {
        call.data_container = json_parse(data_container);
      }
    }
    return api as ApiDefinition;
  }
  /**
   * Decides alike about the profile call, the provider and the profile type, so they are there
   * together or not at all.
   */
  private has_login(): boolean {
    return this.get_api().auth === 'oauth2_user';
  }

  override readonly calls = autorun_cache((): Record<string, AuthorValue> => {
    const { human, calls = {} } = this.get_api();
    // `Object.assign` adds to the records of `get_api()` themselves and makes no copies. The label
    // comes from the API's name, even where `raw.human` differs.
    const named = Object.entries(calls).map(([id, call]) => [
      id,
      Object.assign(call, { api_human: this.marked(human ?? ''), api_id: this.name }),
    ]);
    return {
      ...(this.has_login() && { [USER_CALL]: make_profile_call(this.name, this.get_api()) }),
      ...Object.fromEntries(named),
    };
  });
  override readonly get_call_class = autorun_cache((call_id: string): AuthorValue => {
    const call = own<AuthorValue>(this.calls(), call_id);
    // The table holds two kinds: the profile call is a class already and is given as it is, a
    // record from the definition is first made into one.
    return typeof call === 'function' ? call : get_call_from_raw(call_id, call, this.human);
  });
  _get_sorted_list(kind: 'data' | 'action'): string[] {
    return ids_in_order(Object.entries(this.get_api().calls ?? {}), kind);
  }
  override readonly public_calls = () => this._get_sorted_list('data');
  override readonly action_calls = () => this._get_sorted_list('action');
  override readonly user_calls = () => (this.has_login() ? [USER_CALL] : []);
  /**
   * The plugin's name serves as the id of the provider. The display is the API's name without the
   * mark for testing.
   */
  override readonly oauth_providers = () =>
    this.has_login() ? [{ id: this.name, display: this.get_api().human ?? '' }] : [];
  override readonly authenticator = (): Authenticator => make_authenticator(this);

  override handle_request_failures(error: unknown): unknown {
    return handle_request_failures(error);
  }
  override get_error_message(reply: CallReply, call?: AuthorValue): string | null {
    return get_error_message(reply, call, true);
  }
  override response_to_data(
    request: CallRequest,
    reply: CallReply,
    data_type?: string | null,
    call?: AuthorValue,
  ): AuthorValue {
    // Without a call neither option is set, and the plain body is returned. With `get_headers` or
    // `wrap_error` the caller gets `{ body, headers }` instead, so the shape of the result depends
    // on the call. The inherited method comes first, so when it throws for a refusal no result is
    // formed.
    const { get_headers, wrap_error } = call ?? {};
    const body = super.response_to_data(request, reply, data_type ?? 'json', call, wrap_error);
    return get_headers || wrap_error ? { body, headers: reply.headers } : body;
  }

  // Data types.

  override readonly values = autorun_cache((): Record<string, KtypePlugin> => {
    const api = this.get_api();
    const types: Record<string, KtypePlugin> = {};
    // The profile type goes into the table that `get_ktypes_from_call` then fills with the types
    // of the calls, so the renaming below reaches both.
    if (this.has_login()) types[PROFILE] = make_profile_ktype(api);
    get_ktypes_from_call(this.name, api, types, api_key_prefix);
    for (const type of Object.values(types)) {
      // Read before `display` is replaced: called inside the new function it would call itself
      // without end. "Book" of the API "Catalogue" becomes "Book (Catalogue)".
      const display = `${type.display()} (${api.human})`;
      type.display = () => display;
    }
    return types;
  });
  /**
   * Relies on `read_api` having parsed `types`: the keys of the object are the ids. They follow
   * the order of the definition, not the rank, and an id that two calls declare comes twice.
   */
  override readonly public_values = (): string[] =>
    Object.values(this.get_api().calls ?? {})
      .filter((call) => call.publish_as === 'data' && call.initialized)
      .flatMap(({ types }) => Object.keys(types ?? {}));

  // Elements, events and actions.

  override readonly elements = () => this._get_processed_elements_raw().elements;
  override readonly events = () => this._get_processed_elements_raw().events;
  override readonly actions = () => this._get_processed_elements_raw().actions;
  /**
   * Whichever of the three tables is asked for first, all are built and kept. The result is stored
   * only at the end, so a maker that asked for one of them meanwhile would start the work again.
   */
  _get_processed_elements_raw(): Definitions {
    this._processed_raw_elements ??= this._interpret_raw_plugin_def();
    return this._processed_raw_elements;
  }
  /** Of two events or actions with the same id the later one counts. */
  _interpret_raw_plugin_def(): Definitions {
    const { plugin_elements = {}, plugin_actions = {} } = this.raw;
    const made: Definitions = { elements: {}, events: {}, actions: {} };
    for (const [id, record] of Object.entries(plugin_elements)) {
      made.elements[id] = make_element_definition(this, record);
      // Ids of events aren't prefixed by their element: if two elements have an event `clicked`,
      // one entry remains, and its `element_name` is that of the later element.
      for (const [event_id, { caption }] of Object.entries(record.events ?? {})) {
        made.events[event_id] = {
          _display: () => ` ${caption}`,
          eventType: 'Element Event',
          defaultWorkflowName: () => ` ${caption}`,
          element_name: `A ${record.display}`,
        };
      }
      for (const [action_id, action] of Object.entries(record.actions ?? {})) {
        made.actions[action_id] = make_element_action(this, record, action);
      }
    }
    // Comes after the elements, so an action of the plugin itself replaces an element's action
    // with the same id.
    for (const [id, record] of Object.entries(plugin_actions)) {
      made.actions[id] = make_action_definition(this, record);
    }
    return made;
  }
}

/** What a service tells of a user who has signed in there. */
const make_profile_call = (plugin_name: string, { human, oauth_user_data_call }: ApiDefinition) =>
  class extends ExternalCall {
    /**
     * The value on the right is the parameter of the enclosing function, the API's name, not the
     * field being set.
     */
    override readonly human = human ?? '';
    override readonly _must_proxy = true;
    /**
     * For a plugin `stars` it is built from `stars.oauth_profile`, the id under which `values`
     * keeps the profile type. The two must stay in step.
     */
    override readonly ktype_id = api_type(`${plugin_name}.${PROFILE}`);

    override build(): CallRequest {
      // The path is taken from the definition unchanged, with no parameters of the call put in.
      return { path: oauth_user_data_call };
    }
  };
