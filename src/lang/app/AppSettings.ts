/*
 * Answers who an app is and how it is set up, reading from its JSON tree. Public and private
 * settings take the same path: an override for this app from the client configuration, then the
 * stored value, then a default. The expression nodes that read stored values are kept in one map
 * by full path. The feature checks build on these settings and on the runtime version, which
 * decides whether old flags still count and where advanced features are looked up.
 */
import client_config from '@/client_config';
import {
  ADVANCED_FEATURE_JSON_SETTINGS_PATH,
  ADVANCED_FEATURES,
} from '@/constants/advanced_features';
import {
  BUILT_IN_MOBILE_VIEW_BREAKPOINTS,
  BUILT_IN_PAGE_BREAKPOINTS,
} from '@/constants/breakpoints';
import {
  DEPRECATED_EXPERIMENTS,
  FEATURE_FLAGS_PATH,
  REMOVED_FEATURE_FLAGS,
} from '@/constants/experiments';
import type { PrivateSetting, PublicSetting } from '@/lang/contracts/settings';
import type { AuthorValue } from '@/lang/contracts/values';
import type { Expression } from '@/lang/expressions/Expression';
import { AppNode, new_expression } from '@/lang/nodes';
import * as logger from '@/logger';
import { defaults_for_plugins_settings } from '@/services/shared/plugin_registry';
import { error_append, UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { own } from '@/u/shared/k_object';

type Kind = 'public' | 'private';
/**
 * Which kind of older switch stood for a feature, and the flag's name or the raw path to find it.
 */
type Fallback = readonly [kind: string, argument: string];

const places: Record<Kind, string> = {
  public: 'settings.client_safe',
  private: 'settings.secure',
};

/**
 * These win over the defaults that plugins bring, and apply to public settings only.
 */
const public_defaults = { admin_email: 'admin', app_language: 'en_us' };

/** From this runtime version on, an advanced feature has a setting of its own. */
const ADVANCED_FEATURES_VERSION = 22;

/** Who the app is, how it is set up, and which features that switches on. */
export class AppSettings extends AppNode {
  /** By path: settings are read all the time. */
  private readonly setting_nodes = new Map<string, Expression>();

  application(): { appname(): string; domain(): string | null } {
    return this.json.application();
  }
  appname(): string {
    return this.application().appname();
  }
  override id(): string {
    return this.appname();
  }
  _id(): string {
    return this.appname();
  }
  app_version(): string {
    return this.json.app_version();
  }
  domain(): string | null {
    return this.application().domain();
  }
  display(): string {
    return this.domain() || this.appname();
  }
  /**
   * An app put into a text shows its version, not its name; use `appname` or `display` for that.
   */
  override toString(): string {
    return this.app_version();
  }
  override exists(): boolean {
    // Either trace is enough: a stored runtime version or a recorded last change.
    return (
      this.json.child_by_path('settings.client_safe.kestro_version').exists() ||
      this.json.child('last_change').exists()
    );
  }
  override get_changelog_type(): string {
    return 'Setting';
  }
  context_element(): null {
    return null;
  }

  private stored(name: string): AuthorValue {
    // Absent values become null, so callers have one empty value to test for.
    return this.json.child(name).get() ?? null;
  }
  creation_date(): AuthorValue {
    return this.stored('creation_date');
  }
  is_template(): AuthorValue {
    return this.stored('is_template');
  }
  template_id(): AuthorValue {
    return this.stored('template_id');
  }
  from_template(): boolean {
    // Both null and the empty text mean that there was no template.
    return (this.template_id() ?? '') !== '';
  }
  last_change(): AuthorValue {
    return this.stored('last_change') ?? 'no_last_change';
  }
  plugin_special(): AuthorValue {
    return this.stored('plugin_special');
  }
  favicon(): AuthorValue {
    const { default_favicon, former_default_favicons } = client_config;
    const favicon = this.stored('favicon');
    // A stored icon that was once the default is shown as the current default; other values, null
    // included, are returned as they are.
    return former_default_favicons.includes(favicon) ? default_favicon : favicon;
  }

  /** `name` is a dotted path. Only null and absent values fall through to the default. */
  get_public_setting(name: PublicSetting): AuthorValue {
    return this.setting('public', name, client_config.public_app_settings_override);
  }
  get_private_setting(name: PrivateSetting): AuthorValue {
    return this.setting('private', name, client_config.private_app_settings_override);
  }
  private setting(
    kind: Kind,
    name: string,
    overrides?: Record<string, Record<string, AuthorValue>>,
  ): AuthorValue {
    // With `??`, a stored false, 0 or empty text counts as an answer and hides the default.
    return (
      (overrides && own(own(overrides, this.appname()), name)) ??
      this.setting_node(kind, name).get_static() ??
      this.settings_default(kind === 'public', name)
    );
  }
  get_public_setting_node(name: PublicSetting): Expression {
    return this.setting_node('public', name);
  }
  get_private_setting_node(name: PrivateSetting): Expression {
    return this.setting_node('private', name);
  }
  private setting_node(kind: Kind, name: string): Expression {
    if (!name) throw new UnexpectedError('missing name');
    // The kind is part of the path, so a public and a private setting of the same name get
    // separate nodes.
    const path = `${places[kind]}.${name}`;
    return get_or_make(this.setting_nodes, path, () =>
      new_expression(this.json.child_by_path(path), this),
    );
  }
  settings_default(is_public: boolean, name: string): AuthorValue {
    // `app_language` gives "en_us"; a name known nowhere gives null, not undefined.
    const fixed = is_public ? own(public_defaults, name) : undefined;
    return fixed ?? own(defaults_for_plugins_settings, name) ?? null;
  }

  has_mobile_app(): boolean {
    // An explicit choice wins, so false hides even an existing mobile view. Without one, having an
    // initial view decides.
    const chosen = this.get_public_setting('project.mobile_app_editor');
    return chosen ?? !!this.get_public_setting('initial_mobile_view');
  }
  has_web_app(): boolean {
    return this.get_public_setting('project.web_app_editor') ?? true;
  }
  app_breakpoints(): Record<string, { name: string; size: number }> {
    // Later entries win: a breakpoint of the app replaces a built-in one with the same key. A null
    // setting adds nothing.
    return {
      ...BUILT_IN_PAGE_BREAKPOINTS,
      ...BUILT_IN_MOBILE_VIEW_BREAKPOINTS,
      ...this.get_public_setting('responsive_breakpoints'),
    };
  }

  /** Whether an experiment is on. */
  has_feature_enabled(name: string): boolean {
    // Comes first, so a removed flag is off even if the app still has it stored as true.
    if (REMOVED_FEATURE_FLAGS.includes(name)) {
      logger.warn(
        'A supposedly removed experimental feature has not been fully excised from the code',
        { feature_name: name },
      );
      return false;
    }
    const ended = own(DEPRECATED_EXPERIMENTS, name);
    // With a `deprecation_rv` of 20, version 19 still reads the setting and version 20 gets false.
    // Apps listed as exceptions keep reading it at any version.
    if (ended && !ended.test_app_exceptions?.includes(this.appname())) {
      if (this.runtime_version() >= ended.deprecation_rv) return false;
    }
    // Only the boolean true switches it on; a text such as "true" does not.
    return this.get_public_setting(`${FEATURE_FLAGS_PATH}${name}`) === true;
  }
  with_feature_flag<T>(choice: { feature_name: string; old_fn: () => T; new_fn: () => T }): T {
    // Just one of the two functions runs, and the flag's name goes along to `error_append`, so an
    // error can be traced to the branch.
    const { feature_name, old_fn, new_fn } = choice;
    const fn = this.has_feature_enabled(feature_name) ? new_fn : old_fn;
    return error_append(`with limited_rollout: ${feature_name}`, fn);
  }
  has_advanced_feature_enabled(name: string): boolean {
    const feature = own(ADVANCED_FEATURES, name);
    const fallback = feature?.fallback && this.has_fallback_path_enabled(feature.fallback);
    // At version 21 the fallback alone decides, and neither the parent nor the feature's own
    // setting is looked at.
    if (this.runtime_version() < ADVANCED_FEATURES_VERSION) return fallback ?? false;
    const parent = feature?.parent_advanced_feature;
    // A feature is off while its parent is off, whatever its own setting says; the parent's parent
    // is checked in the same way.
    if (parent && !this.has_advanced_feature_enabled(parent)) return false;
    // A fallback that is off yields false, not null, so `enabled_by_default` matters only for
    // features without a fallback.
    return (
      this.get_public_setting(`${ADVANCED_FEATURE_JSON_SETTINGS_PATH}.${name}`) ??
      fallback ??
      feature?.enabled_by_default ??
      false
    );
  }
  /** What stood for an advanced feature before it had a setting. */
  has_fallback_path_enabled([kind, argument]: Fallback): boolean {
    // A flag used as a fallback still obeys the rules for removed and ended experiments. An
    // unknown kind counts as off.
    if (kind === 'experimental_feature') return this.has_feature_enabled(argument);
    return kind === 'raw_path' ? (this.json.by_path(argument).raw() ?? false) : false;
  }
  private runtime_version(): number {
    // An app without a stored version counts as older than any version it is compared with, such
    // as 22.
    return this.get_public_setting('kestro_version') ?? -1;
  }
}
