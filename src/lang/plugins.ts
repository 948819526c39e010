/*
 * Recognises the settings and ids of plugins, compares versions, and answers questions about a
 * single plugin. `Plugin` combines two sources: marketplace data fixed at construction, and the
 * installed version, which is read from the app's public settings at each call. `get_plugin`
 * builds one from the definitions in `globalThis.plugins` and passes on just a display name, so
 * its version history and deprecations come out empty.
 */
import * as known_plugins from '@/constants/known_plugins';
import {
  KESTRO_TEAM_MEMBER_IDS,
  LEGACY_NO_CREATOR_NAME,
  NO_CREATOR_NAME,
  PluginVersionTag,
} from '@/constants/plugin';
import { optimize_image } from '@/core/core_elements/shared/image_utils';
import { or_throw } from '@/lib';
import * as plugin_getter from '@/services/shared/plugin_getter';
import { json_parse, own } from '@/u/shared/k_object';
import type { PluginDefinition } from './contracts/plugin_definition';
import type { AuthorValue } from './contracts/values';
import { get_plugin_id } from './plugin_names';

const KNOWN: ReadonlySet<string> = new Set(Object.values(known_plugins));
/**
 * The captured name stops at the first dot or underscore, so "settings.secure.stripe_appsecret"
 * yields "stripe", which is then looked up among the known plugins.
 */
const OF_KNOWN = /^settings\.(?:client_safe|secure)\.([^._]*)/;
/**
 * At least one character must follow the underscore, so a path that ends right after it does not
 * count. The s flag lets that remainder contain line breaks.
 */
const OF_INSTALLED = /^settings\.(?:client_safe|secure)\.\d+x\d+_.+$/s;
const INSTALLED_ID = /^\d{13}x\d{18}$/;

/** Whether a place among the app's settings belongs to a plugin. */
export function is_plugin_path(path: string | null | undefined): boolean {
  if (!path) return false;
  if (path.startsWith('settings.client_safe.plugins')) return true;
  return KNOWN.has(OF_KNOWN.exec(path)?.[1] ?? '') || OF_INSTALLED.test(path);
}

/** Whether the platform builds the plugin in. */
export const is_hardcoded = (plugin_name: string): boolean =>
  !INSTALLED_ID.test(get_plugin_id(plugin_name));

/**
 * Numeric collation compares runs of digits as numbers, which puts 9 before 10; base sensitivity
 * treats letters that differ in case as equal.
 */
const collator = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
/** Whether the version is no later than the other: "1.9" comes before "1.10". */
export const is_semver_lte = (a: string, b: string): boolean => collator.compare(a, b) <= 0;

/** What a marketplace tells of a plugin. */
interface MarketplaceData {
  display?: string;
  deleted?: boolean;
  data_tracked?: AuthorValue;
  data_tracked_description?: string;
  description?: string;
  official?: boolean;
  creator_name?: string;
  creator_id?: string;
  help?: string;
  icon?: string;
  /** The JSON text of a list of versions, each with its description. */
  history?: string;
  last_version?: string;
  broken?: boolean;
  deprecated_versions?: string[];
}

/** A plugin as people choose it. */
export class Plugin {
  readonly id: string;
  private readonly known: boolean;
  private readonly data: MarketplaceData;

  constructor(id: string, data?: MarketplaceData | null) {
    this.id = id;
    this.known = !!data;
    this.data = data ?? {};
  }

  exists(): boolean {
    return this.known;
  }
  /**
   * Differs from `exists`: data without a display name makes a plugin that exists and is missing
   * at once.
   */
  is_missing(): boolean {
    return !this.data.display;
  }
  deleted(): boolean {
    return this.is_missing() || !!this.data.deleted;
  }
  display(): string {
    return this.data.display || `Removed plugin (${this.id})`;
  }
  data_tracked(): AuthorValue {
    return this.data.data_tracked ?? false;
  }
  data_tracked_description(): string {
    return this.data.data_tracked_description ?? '';
  }
  description(): string {
    const { description = '' } = this.data;
    return this.deleted()
      ? `${description} \n\nNote that the plugin author has removed this plugin from the marketplace. You can still use it in your application but it cannot be installed in new ones.`
      : description;
  }
  is_official(): boolean {
    const { official, creator_name, creator_id } = this.data;
    if (official) return true;
    // A placeholder name has to rule the plugin out before the next line, where an absent creator
    // id counts as official.
    if (creator_name === NO_CREATOR_NAME || creator_name === LEGACY_NO_CREATOR_NAME) return false;
    return !creator_id || KESTRO_TEAM_MEMBER_IDS.includes(creator_id);
  }
  help(): string {
    return this.data.help ?? '';
  }
  icon(): string | undefined {
    const { icon } = this.data;
    return icon ? optimize_image(`${icon}?ignore_imgix`) : undefined;
  }

  // Its versions: one that the platform builds in, or that is being tested, has none.

  private is_testing(): boolean {
    return this.current_version() === 'current';
  }
  has_version(): boolean {
    // `versions` and `latest_version` both depend on this check, so for a plugin that fails it
    // they give an empty record and undefined, whatever the marketplace data holds.
    return !is_hardcoded(this.id) && !this.is_testing() && !this.is_missing();
  }
  /** By version, the newest first. */
  versions(): Record<string, string> {
    const { history } = this.data;
    if (!this.has_version() || typeof history !== 'string') return {};
    const entries = json_parse(history) as Array<{ version: string; description: string }>;
    // The stored list runs from oldest to newest, so it is reversed before the record is built;
    // keys such as "1.10.0" keep the order in which they are inserted.
    return Object.fromEntries(
      entries.reverse().map(({ version, description }) => [version, `${version} - ${description}`]),
    );
  }
  latest_version(): string | undefined {
    return this.has_version() ? this.data.last_version : undefined;
  }
  current_version(): string | undefined {
    return or_throw().app().get_public_setting(`plugins.${this.id}`) ?? undefined;
  }
  is_broken(): boolean {
    return !!this.data.broken;
  }
  /**
   * Asks for an exact listing: with 1.9.5 deprecated, 1.9.0 is not deprecated here, though
   * `is_likely_deprecated` says yes.
   */
  is_deprecated(version = this.latest_version()): boolean {
    return !!version && !!this.data.deprecated_versions?.includes(version);
  }
  /** What is older than a deprecated version has its faults. */
  is_likely_deprecated(version = this.current_version()): boolean {
    if (!version) return false;
    return !!this.data.deprecated_versions?.some((one) => is_semver_lte(version, one));
  }
  version_tag(version = this.current_version()): number | undefined {
    // Comes before the look at the version, so a broken plugin is tagged even while it is being
    // tested or has no installed version.
    if (this.is_broken()) return PluginVersionTag.Broken;
    if (!version || version === 'current') return undefined;
    const is_latest = version === this.latest_version();
    if (!this.is_likely_deprecated()) {
      // An official plugin counts as up to date even when behind: 1.9.0 with 1.10.0 as the latest
      // is Outdated for other plugins.
      return is_latest || this.is_official()
        ? PluginVersionTag.UpToDate
        : PluginVersionTag.Outdated;
    }
    // If the latest version is deprecated too, updating would not help. Without a latest version
    // the default argument steps in and the installed one is tested again, which also ends in
    // Deprecated.
    const is_last_deprecated = this.is_likely_deprecated(this.latest_version());
    return is_latest || is_last_deprecated
      ? PluginVersionTag.Deprecated
      : PluginVersionTag.NeedsUpdate;
  }
  get_service(): AuthorValue {
    // Callers can ask `is_missing` without a null check, but that is the one member the fallback
    // object has.
    return plugin_getter.get_plugin(this.id, this.current_version()) ?? { is_missing: () => true };
  }
}

/** Of an installed plugin only the app's own data is known. */
export function get_plugin(plugin_id: string): Plugin {
  // The id as given is tried first, then the id without its testing suffix, so a tested plugin can
  // fall back on the definition under its plain id.
  const found =
    own(globalThis.plugins, plugin_id) ?? own(globalThis.plugins, get_plugin_id(plugin_id));
  // A definition may be held as JSON text, which is parsed at each call.
  const definition = (typeof found === 'string' ? json_parse(found, true) : found) as
    | PluginDefinition
    | undefined;
  const display = definition?.human ?? definition?.plugin_api?.human;
  // With no definition the data stays undefined and `exists` is false; a definition without a name
  // still exists but counts as missing.
  return new Plugin(plugin_id, definition && { display });
}
