/*
 * Joins a service's settings and keys to the rules by which its requests are authenticated.
 * Subclasses supply the three abstract methods; the rest works through service(), which throws
 * until _service has been set, so an authenticator must be tied to its service before its name,
 * settings or keys are read. Settings come from get_property, which looks at the authenticator's
 * own params before the service. Keys come from the service, and get_key and get_secret_key pass
 * them through redacted, which adds them to the shared list of values that logs must hide.
 */
import type {
  Authenticator as AuthenticatorType,
  CallRequest,
  Service,
  ServiceKey,
} from '@/lang/contracts/service';
import { service_setting } from '@/lang/contracts/settings';
import type { AuthorValue } from '@/lang/contracts/values';
import Lib, { or_throw } from '@/lib';
import { get_plugin } from '@/services/shared/plugin_getter';
import type { PromiseClass } from '@/u/shared/async/k_async';
import { UnexpectedError } from '@/u/shared/errors';

/** The settings that an authenticator may do without. One is misspelt by all. */
const OPTIONAL: ReadonlySet<string> = new Set([
  'access_type',
  'scope',
  'user_scope',
  'data_type',
  'prompt',
  'additional_query_url_to_delete',
  'add_to_url',
  'add_to_header',
  'header_key',
  'expires_in',
  'add_basic_authentication',
  'key_prefix',
  'grant_type',
  'use_cliend_id_secret',
  'use_username_password',
  'server_redirect',
]);

export type AuthenticatorParams = Record<string, AuthorValue>;

/** The credentials side of a service. */
export abstract class Authenticator implements AuthenticatorType {
  /**
   * Set once at construction. A value here that is not null or undefined wins over the service's
   * property of the same name.
   */
  readonly params: AuthenticatorParams | undefined;
  /** What logs know already not to show. */
  readonly redacted_values = new Set<AuthorValue>();
  /** Set by whoever makes the authenticator. */
  _service?: Service;
  _display?: string;
  add_shared_params_and_headers?: AuthenticatorType['add_shared_params_and_headers'];
  [member: string]: AuthorValue;

  constructor(params?: AuthenticatorParams) {
    this.params = params;
  }

  abstract must_proxy(): boolean;
  abstract is_authenticated(): boolean;
  abstract add_authentication(
    request: CallRequest,
    authentication?: AuthorValue,
  ): CallRequest | PromiseClass<CallRequest>;

  /** Gives the value, which no log will show from now on. */
  redacted<T>(value: T): T {
    const lib = Lib();
    // An empty value is not registered. Without a Lib the value isn't remembered in the set
    // either, so a later call can still register it. The set keeps this authenticator from pushing
    // one value twice; the list itself belongs to the Lib and outlives this call.
    if (!value || !lib) return value;
    lib.bad_values_in_logs ??= [];
    if (!this.redacted_values.has(value)) {
      this.redacted_values.add(value);
      lib.bad_values_in_logs.push(value as string);
    }
    return value;
  }

  id(): string {
    return this.service_name();
  }
  display(): string {
    // An empty _display falls through to the plugin's name, and the result is undefined when no
    // plugin is found.
    return this._display || get_plugin(this.service_name())?.display();
  }
  service(): Service {
    if (this._service) return this._service;
    throw new UnexpectedError(
      'this authenticator doesnt have @_service set.  should set it in add_service in services',
    );
  }
  service_name(): string {
    return this.service().name;
  }
  is_user_credentials(): boolean {
    return false;
  }
  edit_mode_login(): boolean {
    return false;
  }

  /** A setting: the authenticator's own, or the service's. */
  get_property(name: string, may_lack = false): AuthorValue {
    const service = this.service();
    // Because of ??, a param of false or '' still hides the service's value; only null and
    // undefined let it through.
    const value = this.params?.[name] ?? service[name];
    if (value || OPTIONAL.has(name)) {
      // A setting may be a function: it runs with the service as this and gets the authenticator
      // as its argument. An optional setting that is absent comes back as it is, usually
      // undefined, so callers add their own default.
      return typeof value === 'function' ? value.call(service, this) : value;
    }
    // For a required name, may_lack turns the error into null.
    if (may_lack) return null;
    throw new UnexpectedError(
      `could not find property ${name} for authenticator of service ${this.id()}, and property ${name} is not set as optional`,
    );
  }

  // Keys.

  get_values_to_sanitize(): string[] {
    return [this.get_secret_key()];
  }
  /**
   * Gives the key without registering it for the logs; get_key is the variant that does.
   */
  _get_key(name: string, app_version?: AuthorValue, may_lack?: boolean): AuthorValue {
    return this.service().get_key(name, app_version, may_lack);
  }
  get_key(name: string, app_version?: AuthorValue, may_lack?: boolean): AuthorValue {
    return this.redacted(this._get_key(name, app_version, may_lack));
  }
  get_public_key(): AuthorValue {
    return this.service().get_public_key();
  }
  _get_secret_key(): AuthorValue {
    return this.service().get_secret_key();
  }
  get_secret_key(): AuthorValue {
    return this.redacted(this._get_secret_key());
  }
  /** Whether the app's settings lack a key that the service needs. */
  are_keys_missing(): boolean {
    const app = or_throw().app();
    const keys: Record<string, ServiceKey> = this.service().get_keys();
    return Object.entries(keys).some(([name, { editor, optional, type }]) => {
      // Checkboxes and optional keys may stay empty. One other key without a value is enough to
      // make the answer true, and secure keys are looked up among the private settings.
      if (editor === 'Checkbox' || optional) return false;
      const setting = service_setting(this.service_name(), name);
      return !(type === 'secure'
        ? app.get_private_setting(setting)
        : app.get_public_setting(setting));
    });
  }

  // What is known of a user at the service.

  get_user_authentication_node(user: AuthorValue): AuthorValue {
    // For an id of abc the path is authentication.abc, so a user's data at different services stay
    // apart. The user must not be null.
    return user.child(`authentication.${this.id()}`);
  }
  get_service_id(user: AuthorValue): AuthorValue {
    return this.get_user_authentication_node(user).child('id').get();
  }
}
