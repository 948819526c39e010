/*
 * Looks up what a service declares and turns it into what the rest of the app works with: keys
 * read from settings, tagged data types, call instances, and definitions of actions, events and
 * elements. Declarations may be plain values or functions, and most lookups go through
 * `_get_raw_list`, which evens that out. Events and elements are built on first request and kept
 * in one map for the module, while `get_call` is wrapped in a cache when the class is defined. A
 * name that is not found gives null, undefined or an error, depending on the kind of thing asked
 * for.
 */
import { make_element } from '@/core/core_elements/core_elements_utilities/element_transformer';
import { make_element_event, make_gen_event } from '@/core/core_events';
import { register_style_property } from '@/core/style_properties';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { EventDefinition } from '@/lang/contracts/event';
import type { KtypePlugin } from '@/lang/contracts/ktype';
import type {
  Authenticator,
  CallReply,
  CallRequest,
  Service,
  ServiceKey,
} from '@/lang/contracts/service';
import { type ServiceSetting, service_setting } from '@/lang/contracts/settings';
import type { AuthorValue } from '@/lang/contracts/values';
import { api_type } from '@/lang/ktype_ids';
import { get_plugin_and_type } from '@/lang/plugin_names';
import type { Action } from '@/lang/workflow/Action';
import { or_throw } from '@/lib';
import { error as log_error } from '@/logger';
import { ClientError } from '@/server/server_errors';
import { add_key_button } from '@/services/client/editor_utils';
import { is_production } from '@/shared/environment_utilities';
import { isLiveVersion } from '@/shared/version_control/multiple_live_versions';
import { AUTORUN, cached } from '@/u/shared/cached';
import { OwnerError, UnexpectedError } from '@/u/shared/errors';
import * as k_object from '@/u/shared/k_object';
import { own } from '@/u/shared/k_object';
import type { ExternalCall } from './ExternalCall';
import { create_external_action } from './external_actions';
import { response_to_data } from './response_to_data';

// Fields of the class would hide the getters of those that extend it.
export interface ExternalService extends Service {}

/** By the service and the type's name. */
const made_definitions = new Map<string, EventDefinition | ElementDefinition>();

/**
 * An outside service, as the app sees it: the API connector, a plugin, or one that the platform
 * builds in. Those that extend it say what they have (`ServiceDefinition`); this answers by name.
 */
// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: what a service leaves out is absent, as its type says.
export class ExternalService {
  display(): string {
    return this.human;
  }
  toUniqueString(): string {
    // Holds the version too, so two versions of one service don't share the definitions kept under
    // this key.
    return `service_${this.name}_${this.version}`;
  }
  get_authenticator(api_id?: string | null, kind?: string): Authenticator {
    const { authenticator } = this;
    // A service may choose its authenticator by API and kind, so the function form gets both; a
    // plain one serves for everything.
    return typeof authenticator === 'function'
      ? authenticator.call(this, api_id, kind)
      : authenticator;
  }
  _get_raw_list(member: string): AuthorValue {
    // Functions are called anew on each request, with the service as `this`. A member that was not
    // declared comes back undefined, and callers supply their own default.
    const given = this[member];
    return typeof given === 'function' ? given.call(this) : given;
  }
  /** Errors of the function pass through the service's own mapping. */
  error_wrapper<T>(fn: () => T): T {
    try {
      return fn();
    } catch (original) {
      if (!this.handle_request_failures) throw original;
      // The mapping must return the error to throw. If it returns null or undefined, an
      // `UnexpectedError` that carries the original is thrown, so a failure is never swallowed.
      throw (
        this.handle_request_failures(original) ??
        new UnexpectedError(
          'handle_request_failures should return the original error or a transformed one',
          { original },
        )
      );
    }
  }

  // Keys.

  get_keys(): Record<string, ServiceKey> {
    const keys: Record<string, ServiceKey> = this._get_raw_list('keys') ?? {};
    const { authenticator } = this;
    // An authenticator given as a function depends on the API asked for, so it adds no generic
    // keys here.
    if (typeof authenticator !== 'function') authenticator?.add_generic_authenticator_keys?.(keys);
    return keys;
  }
  get_key_names(): string[] {
    if (!this.key_names) return Object.keys(this.get_keys());
    // With `key_names` the full definitions are not built. The generic keys are gathered in an
    // empty object just to learn their names.
    const generic: Record<string, ServiceKey> = {};
    const { authenticator } = this;
    if (typeof authenticator !== 'function') {
      authenticator?.add_generic_authenticator_keys?.(generic);
    }
    return [...this.key_names(), ...Object.keys(generic)];
  }
  has_keys(): boolean {
    return Object.keys(this.get_keys()).length > 0;
  }
  /** From the app's settings. A version in development has values of its own, where these are set. */
  get_key(name: string, app_version?: AuthorValue, may_lack = false): AuthorValue {
    const key = own(this.get_keys(), name);
    if (!key) {
      // `server_redirect` may be asked of any service, so lacking it is no error. Other undeclared
      // names throw unless the caller passes `may_lack`.
      if (name === 'server_redirect' || may_lack) return null;
      throw new ClientError('missing key for service', {
        key_name: name,
        service_name: this.name,
        human: this.human,
      });
    }
    const version = app_version ?? or_throw().app();
    // Any type other than `client_safe` is looked up in the private settings.
    const read = (setting: ServiceSetting) =>
      key.type === 'client_safe'
        ? version.get_public_setting(setting)
        : version.get_private_setting(setting);
    const setting = service_setting(this.name, name);
    // Only a live version in production goes straight to the plain setting. Otherwise the `_test`
    // one comes first: with `shop_appid` 'live' and `shop_appid_test` 'trial', a version in
    // development gets 'trial', and 'live' if no test value is set. As `??` decides, an empty
    // string counts as set.
    if (isLiveVersion(version.app_version()) && is_production()) return read(setting);
    return read(service_setting(this.name, `${name}_test`)) ?? read(setting);
  }
  get_public_key(): AuthorValue {
    return this.get_key('appid');
  }
  get_secret_key(): AuthorValue {
    return this.get_key('appsecret');
  }

  // Data types.

  get_ktypes(): Record<string, KtypePlugin> {
    const ktypes: Record<string, KtypePlugin> = this._get_raw_list('values') ?? {};
    for (const [name, ktype] of Object.entries(ktypes)) this.ugly_tag_ktype(ktype, name);
    return ktypes;
  }
  get_ktype(name: string): KtypePlugin | null | undefined {
    // With `single_ktype` a service can answer for one type without listing all of them.
    const ktype = this.single_ktype
      ? this.single_ktype(name)
      : own<KtypePlugin>(this._get_raw_list('values'), name);
    this.ugly_tag_ktype(ktype, name);
    return ktype;
  }
  ugly_tag_ktype(ktype: KtypePlugin | null | undefined, name: string): void {
    if (!ktype) return;
    // Tags the declared object itself, not a copy, so the type can lead back to its service. Doing
    // it again for the same service and name changes nothing.
    Object.assign(ktype, { _service: this, full_name: api_type(`${this.name}.${name}`), name });
  }
  get_public_ktypes(): string[] {
    const names: string[] = this._get_raw_list('public_values') ?? [];
    const ktypes = this.get_ktypes();
    for (const name of names) {
      // Every public name must also be among `values`; the first one that isn't stops the whole
      // list with an error.
      if (own(ktypes, name)) continue;
      throw new UnexpectedError(`Could not find value ${name} in ${this.name}`);
    }
    return names;
  }

  // Calls.

  get_calls(): string[] {
    return Object.keys(this._get_raw_list('calls') ?? {});
  }
  get_call_class(name: string): AuthorValue {
    return own(this._get_raw_list('calls'), name);
  }
  get_call(name: string | null | undefined): ExternalCall | undefined {
    // An empty name gives undefined quietly, but a name without a class goes on to
    // `_instantiate_call`, which may throw.
    return name ? this._instantiate_call(name, this.get_call_class(name)) : undefined;
  }
  _instantiate_call(name: string, call_class: AuthorValue): ExternalCall | undefined {
    if (typeof call_class === 'function') {
      // The names are set after the constructor has run, so a call's constructor can't read them
      // yet. `order` of `shop` gets the full name `shop-order`.
      return Object.assign(new call_class(this), {
        name,
        full_name: `${this.name}-${name}`,
        service_name: this.name,
      });
    }
    // Where calls are made on the fly, a missing one is an ordinary case. Otherwise it is an error
    // in a running app, but only logged in the editor, so that the author can go on working.
    if (this.dynamic_calls) return undefined;
    if (!or_throw().is_edit_mode()) {
      throw new OwnerError(`The call ${name} on ${this.human || this.name} is not defined`);
    }
    log_error('call is not a class', { call_name: name, name: this.name });
    return undefined;
  }
  get_public_calls(): string[] {
    return this._get_raw_list('public_calls') ?? [];
  }
  get_user_calls(): string[] {
    return this._get_raw_list('user_calls') ?? [];
  }
  get_action_calls(): string[] {
    return this._get_raw_list('action_calls') ?? [];
  }
  get_server_actions(): AuthorValue[] {
    return this._get_raw_list('server_actions') ?? [];
  }
  /** The hashes of those results that are no longer true after the call has run as an action. */
  get_calls_to_refresh(_call: ExternalCall, _action: Action): string[] {
    // By default nothing is refreshed; a service overrides this to name the results that an action
    // makes stale.
    return [];
  }

  // Login.

  get_oauth_providers(): Array<string | { id: string; display: string }> {
    return this._get_raw_list('oauth_providers') ?? [];
  }
  get_oauth_providers_simple(): string[] {
    return this.get_oauth_providers().map((one) => (typeof one === 'string' ? one : one.id));
  }
  is_oauth_provider(): boolean {
    return this.get_oauth_providers().length > 0;
  }
  is_storage_provider(): boolean {
    return !!this.file_upload;
  }
  is_video_service(): boolean {
    return !!this._is_video_service;
  }

  // Definitions, by whole names: "service-name".

  get_action(type_name: string): ActionDefinition | null {
    const [, name] = get_plugin_and_type(type_name);
    const definition = (name && this.find_action(name)) || null;
    if (!definition) return null;
    // Only fills a gap: a category that the service declared itself stays.
    definition.category ??= 'plugins';
    return Object.assign(definition, { is_plugin: true, service: this.name });
  }
  private find_action(name: string): ActionDefinition | undefined {
    // Declared actions come before calls, so a service can replace the action that would be made
    // from a call of the same name.
    const declared = own<ActionDefinition>(this._get_raw_list('actions'), name);
    if (declared) {
      // `??=` wraps `_fields` once. On later requests `fields` is already there, and the button
      // for the keys isn't added again.
      declared.fields ??= (action) => add_key_button(declared._fields?.(action) ?? [], this);
      return declared;
    }
    // An app may name a call that it has no longer: then the step does nothing.
    const call = this.get_call_class(name) ? this.get_call(name) : undefined;
    return call?.can_be_used_as_action ? create_external_action(this.name, null, call) : undefined;
  }

  get_local_cache_key(type_name: string): string {
    return `${this.toUniqueString()}-${type_name}`;
  }
  get_event(type_name: string): EventDefinition | null {
    return this.made<EventDefinition>('events', type_name, false, (raw) => {
      // Events of an element are set up differently from general ones; `element_name` tells them
      // apart. Both helpers work on the copy from `made`, not on the declaration.
      if (raw.element_name) make_element_event(type_name, raw, true);
      else make_gen_event(type_name, raw);
    });
  }
  get_element(type_name: string, anew = false): ElementDefinition | null {
    return this.made<ElementDefinition>('elements', type_name, anew, (raw) => {
      make_element(type_name, raw, true);
      // Only elements without this flag register their style fields as style properties here.
      if (raw.is_non_hardcoded_plugin) return;
      for (const [name, field] of Object.entries(raw.field_names ?? {})) {
        if (field.in_style) register_style_property(name);
      }
    });
  }
  private made<T extends EventDefinition | ElementDefinition>(
    member: 'events' | 'elements',
    type_name: string,
    anew: boolean,
    make: (raw: T) => void,
  ): T | null {
    const key = this.get_local_cache_key(type_name);
    const known = made_definitions.get(key) as T | undefined;
    // `anew` skips what is kept and builds from the current declaration; the result then replaces
    // the old one for later requests.
    if (known && !anew) return known;
    const [, name] = get_plugin_and_type(type_name);
    const raw = own<T>(this._get_raw_list(member), name ?? '');
    // A missing declaration is not remembered, so a name that is declared later will be found.
    if (!raw) return null;
    // It may be made anew, and what is added to it would be added twice.
    const made = { ...raw, is_plugin: true, service: this.name };
    // Kept only after `make` has succeeded: if it throws, the next request starts over from the
    // declaration.
    make(made);
    made_definitions.set(key, made);
    return made;
  }

  response_to_data(
    request: CallRequest,
    reply: CallReply,
    data_type?: string | null,
    call?: ExternalCall,
    wraps_errors?: boolean,
  ): AuthorValue {
    return response_to_data(this, { request, reply, data_type, call, wraps_errors });
  }

  static {
    const { prototype } = ExternalService;
    // Wraps the method on the prototype, so calls through `this.get_call` in this class use the
    // cache as well. A subclass that overrides `get_call` replaces the wrapped one and must pass
    // its own through `keep_calls`.
    prototype.get_call = keep_calls(prototype.get_call);
  }
}

/** Whoever reads a call runs again only when its definition has changed. */
export function keep_calls<M extends ExternalService['get_call']>(get_call: M): M {
  // Calls that carry `call_raw_data` are compared by that alone, so a new instance made from the
  // same data counts as unchanged. If either lacks it, the calls themselves are compared.
  const compare_fn = (a: AuthorValue, b: AuthorValue) =>
    a?.call_raw_data && b?.call_raw_data
      ? k_object.compare(a.call_raw_data, b.call_raw_data)
      : k_object.compare(a, b);
  return cached({ type: AUTORUN, compare_fn })('get_call', get_call);
}
