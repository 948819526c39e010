/*
 * Derives from an app's settings which payment keys, mail sender and editor link it uses, and
 * switches its features and editors on or off. Reading goes through the setting getters of
 * AppSettings. Writing goes through `editing`, the same object seen with members that exist only
 * where the app can be edited, so the writing methods work only there. Mail methods build on each
 * other: the choice of SendGrid key also decides whose address the mail carries.
 */
import client_config from '@/client_config';
import {
  ADVANCED_FEATURE_JSON_SETTINGS_PATH,
  ADVANCED_FEATURES,
} from '@/constants/advanced_features';
import { VANTOR_HOSTNAME } from '@/constants/domain';
import { FEATURE_FLAGS_PATH } from '@/constants/experiments';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { get_db_version, is_hardcode } from '@/locations';
import { is_production } from '@/shared/environment_utilities';
import { isLiveVersion } from '@/shared/version_control/multiple_live_versions';
import { get_domain_components } from '@/u/shared/domain_components';
import { own } from '@/u/shared/k_object';
import { on_server } from '@/u/shared/run_environment';
import { AppSettings } from './AppSettings';
import { mobile_view_id_to_name } from './name_maps';
import { generateUniqueBuiltInName, MOBILE_ROOT_DEFAULT_NAME } from './page_names';

/** Apps of this name are the platform's own. */
const PLATFORM_APP = 'vantor';

/** What the server and the editor ask of an app; the phone reads only the payment keys. */
export class AppOperations extends AppSettings {
  stripe_client_id(): AuthorValue {
    return this.get_public_setting(`stripe_client_id_${this.payment_version()}`);
  }
  stripe_public_key(): AuthorValue {
    return this.get_public_setting(`stripe_public_key_${this.payment_version()}`);
  }
  /**
   * Outside production the suffix is "test", giving `stripe_client_id_test`; in production it
   * follows the database version that belongs to the app's version.
   */
  private payment_version(): string {
    return is_production() ? get_db_version(this.app_version()) : 'test';
  }

  // For the server: who sends the app's mail

  admin_email(): string {
    if (!this.appname()) return client_config.ADMIN_NO_REPLY;
    // An app may not send under its own name when its host is the platform's main domain or when
    // its mail goes out with the shared SendGrid key. It then gets a no-reply address: "shop"
    // becomes "shop-no-reply" at the apps domain, while a name with "_" gets the general one.
    const from_platform =
      this.admin_email_hostname() === client_config.PROD_DOMAINS.main &&
      this.appname() !== PLATFORM_APP;
    const through_platform =
      this.use_shared_sendgrid_key() && !!this.get_public_setting('use_sendgrid');
    if (!from_platform && !through_platform) return this.custom_domain_admin_email();
    return this.appname().includes('_')
      ? client_config.ADMIN_NO_REPLY
      : `${this.appname()}-no-reply@${client_config.apps_domain}`;
  }
  custom_domain_admin_email(): string {
    // `trim` needs a text: when the setting is absent, the default "admin" supplies it.
    return `${this.get_public_setting('admin_email').trim()}@${this.admin_email_hostname()}`;
  }
  admin_email_hostname(): string {
    // An empty setting counts as absent here, and so does an empty domain.
    return (
      this.get_public_setting('app_topdomain') ||
      get_domain_components(this.domain() || VANTOR_HOSTNAME).top_domain
    );
  }
  use_shared_sendgrid_key(): boolean {
    return this.appname() !== PLATFORM_APP && !this.get_public_setting('sendgrid_verified');
  }
  /** A secret: only the server has it. */
  get_sendgrid_key(): string | null {
    // Checked first, so that elsewhere the private setting is not even read.
    if (!on_server()) return null;
    return this.use_shared_sendgrid_key()
      ? (client_config.shared_sendgrid_key ?? null)
      : this.get_private_setting('sendgrid_key');
  }

  // For the editor

  get_editor_link(local = false): string {
    const { location } = or_throw() as AuthorValue;
    const base = local ? client_config.local_editor : location.get_base_for_vantor();
    const [page] = location.get_pieces().path ?? [];
    const name = page ? `&name=${page}` : '';
    return `${base}/page?id=${this.appname()}&version=${this.app_version()}${name}`;
  }
  can_run_issue_checker(): boolean {
    const version = this.app_version();
    return !isLiveVersion(version) || is_hardcode(this.appname(), version);
  }
  /** Keeps what stood for the feature before it had a setting in step. */
  set_advanced_feature_enabled(name: string, value: boolean): void {
    // A name that is not in the table changes nothing.
    const feature = own(ADVANCED_FEATURES, name);
    if (!feature) return;
    this.editing.set_setting(true, `${ADVANCED_FEATURE_JSON_SETTINGS_PATH}.${name}`, value);
    // Runtimes below version 22 read only the fallback, so it gets the same value. Both writes
    // precede the one commit.
    const [kind, argument] = feature.fallback ?? [];
    if (kind === 'experimental_feature') {
      this.editing.set_setting(true, FEATURE_FLAGS_PATH + argument, value);
    } else if (kind === 'raw_path') this.json.by_path(argument as string).set(value);
    this.editing.commit();
  }
  set_project_app_enabled(kind: 'web' | 'mobile', on: boolean): void {
    const name = kind === 'web' ? 'project.web_app_editor' : 'project.mobile_app_editor';
    this.editing.set_setting(true, name, on);
  }
  set_initial_project_app_editors(): string {
    // Only null means undecided; a stored false stays. This must run before the view's name is
    // asked for at the end: that call may create the first view and set `initial_mobile_view`, and
    // the app would then count as mobile already.
    if (this.get_public_setting('project.mobile_app_editor') === null) {
      this.set_project_app_enabled('mobile', !!this.get_public_setting('initial_mobile_view'));
    }
    if (this.get_public_setting('project.web_app_editor') === null) {
      this.set_project_app_enabled('web', true);
    }
    return this.get_initial_mobile_view_name();
  }
  add_mobile_app(): { mobile_root_name: string } {
    this.set_project_app_enabled('mobile', true);
    return { mobile_root_name: this.get_initial_mobile_view_name() };
  }
  /** The first mobile view's name; the view is made when the app has none yet. */
  get_initial_mobile_view_name(): string {
    // An id that no longer leads to a name is treated like a missing one, so a new view is made
    // and becomes the initial one.
    const known = mobile_view_id_to_name(this.get_public_setting('initial_mobile_view'));
    if (known) return known;
    const name = generateUniqueBuiltInName(MOBILE_ROOT_DEFAULT_NAME);
    const id = this.editing.new_page(name, { type: 'MobileView' });
    this.editing.set_setting(true, 'initial_mobile_view', id);
    this.editing.commit({ no_undo: true });
    return name;
  }
  /** The editor adds the members that write. */
  private get editing(): AuthorValue {
    // The loose type means that misspelled members show up only at run time.
    return this;
  }
}
