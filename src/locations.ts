import client_config from '@/client_config';
import {
  DEVELOPMENT_ENVIRONMENT_DISPLAY,
  LIVE_ENVIRONMENT_DISPLAY,
  LIVE_VERSION,
  TEMPLATE_VERSIONS,
  TEST_VERSION,
  VERSION_PATH_PREFIX,
} from '@/constants/locations';
import { Redirect } from '@/server/server_errors';
import { is_production } from '@/shared/environment_utilities';
import { is_hardcoded } from '@/shared/special_apps';
import { format_query, parse_url, type QueryFields, type UrlParts } from '@/shared/url_parts';
import { isLiveVersion, isLiveVersionCopy } from '@/shared/version_control/multiple_live_versions';
import { UnexpectedError } from '@/u/shared/errors';
import { is_UUID } from '@/u/shared/ids';
import { decode_uri_component, well_formed } from '@/u/shared/uri';
import {
  get_vantor_hostname,
  get_vantor_hostname_for_app,
  get_vantor_hostname_for_hostname,
  is_test_host,
  is_vantor_hostname,
} from '@/util';

export interface AddressPieces {
  /** Absent for an app on its own domain. */
  appname?: string;
  /** The host is the app's name within the platform's domain for apps. */
  use_apps_domain?: boolean;
  /** The host of an app on its own domain; may carry a port. */
  domain?: string;
  /** The app is addressed under the platform's host, as "/site/" and its name. */
  use_site_path?: boolean;
  app_version?: string;
  /** Whether the address names the version; "default" names every one but the live version. */
  version_explicit?: 'default' | boolean | null;
  /** Segments of the page's path. */
  path?: string[];
  query?: QueryFields;
  /** The platform's host to write in front of "/site/". */
  vantor_hostname?: string;
}

export interface FormatOptions {
  /** With its ":". */
  protocol?: string;
  /** Addresses a copy of the live version as the live version. */
  canonicalizeLiveVersion?: boolean;
}

/** The address of an app: taken apart, and put together again for its server and its pages. */
export class Location {
  base_url: string;

  constructor(base_url: string, options: { normalizeUnicode?: boolean } = {}) {
    this.base_url = base_url;
    if (options.normalizeUnicode) this.base_url = this.standardize_unicode_url();
  }

  my_location(): string {
    return this.base_url;
  }

  parsed_url(): UrlParts {
    return this.base_url ? parse_url(this.base_url) : {};
  }

  protocol(): string | undefined {
    return this.parsed_url().protocol;
  }

  get_query(): Record<string, string> {
    return this.parsed_url().query ?? {};
  }

  get_pieces(): AddressPieces {
    if (!this.base_url) return {};
    const { hostname = '', pathname = '', query } = this.parsed_url();
    const segments = pathname.split('/').filter(Boolean);
    const pieces = this.pieces_of_host(hostname, segments);

    const version = segments[0]?.startsWith(VERSION_PATH_PREFIX) ? segments.shift() : undefined;
    pieces.version_explicit = version !== undefined;
    pieces.app_version = version?.slice(VERSION_PATH_PREFIX.length) ?? LIVE_VERSION;
    pieces.path = segments;
    pieces.query = query;
    return pieces;
  }

  /** Takes the segments that name the app off the path. */
  private pieces_of_host(hostname: string, segments: string[]): AddressPieces {
    const { apps_domain } = client_config;
    if (apps_domain && hostname.endsWith(`.${apps_domain}`)) {
      return { appname: hostname.slice(0, -apps_domain.length - 1), use_apps_domain: true };
    }
    if (apps_domain && hostname === apps_domain) {
      throw new Redirect(302, `https://${get_vantor_hostname()}`);
    }
    if (segments[0] === 'site' && is_vantor_hostname(hostname)) {
      const [, appname] = segments.splice(0, 2);
      return { appname, use_site_path: true };
    }
    return is_test_host(hostname) ? { domain: hostname, appname: 'vantor' } : { domain: hostname };
  }

  format_pieces(pieces: AddressPieces, options: FormatOptions = {}): string {
    const base = this.parsed_url();
    const { app_version = LIVE_VERSION, path = [], query } = pieces;
    let { version_explicit } = pieces;
    if (!['default', true, false, null, undefined].includes(version_explicit)) {
      throw new UnexpectedError(`unrecognized version explicit: ${version_explicit}`);
    }
    if (options.canonicalizeLiveVersion && isLiveVersionCopy(app_version)) version_explicit = false;
    if (version_explicit === 'default') version_explicit = app_version !== LIVE_VERSION;

    const segments = version_explicit ? [VERSION_PATH_PREFIX + app_version, ...path] : path;
    const search = format_query(query ?? {});
    return [
      `${options.protocol ?? base.protocol}//${this.format_host(pieces, base)}`,
      ...segments.map((segment) => `/${segment}`),
      search && `?${search}`,
    ].join('');
  }

  private format_host(pieces: AddressPieces, base: UrlParts): string {
    const port = base.port ? `:${base.port}` : '';
    const { domain, appname } = pieces;
    if (domain) return /:\d+$/.test(domain) ? domain : domain + port;
    if (client_config.apps_domain && !pieces.use_site_path) {
      return `${appname}.${client_config.apps_domain}${port}`;
    }
    const host = pieces.vantor_hostname ?? get_vantor_hostname_for_hostname(base.hostname ?? '');
    return `${host}${port}/site/${appname}`;
  }

  /** What the path of every address of the app's server is appended to. */
  get_server_base(options?: FormatOptions): string {
    const { path: _path, query: _query, ...pieces } = this.get_pieces();
    return `${this.format_pieces(pieces, options)}/`;
  }

  get_base_for_vantor(options: FormatOptions = {}): string {
    const { protocol, hostname = '', port } = this.parsed_url();
    const scheme = is_production() ? 'https:' : (options.protocol ?? protocol);
    return `${scheme}//${get_vantor_hostname_for_hostname(hostname)}${port ? `:${port}` : ''}`;
  }

  /** The page may carry a query of its own; the one given beside it counts more. */
  get_page_url(page = '', query?: QueryFields | null, hash?: string | null): string {
    const { pathname = '', query: own_query } = parse_url(page);
    const search = format_query({ ...own_query, ...query });
    return [
      this.get_server_base(),
      pathname === 'index' ? '' : pathname,
      search && `?${search}`,
      hash && `#${hash}`,
    ].join('');
  }

  get_page(): string {
    return this.get_pieces().path?.[0] ?? 'index';
  }

  get_underlying_page(): string {
    return globalThis.kestro_page_name || this.get_page();
  }

  is_production(appname?: string): boolean {
    return this.parsed_url().hostname === get_vantor_hostname_for_app(appname);
  }

  /** The id of the thing that the page shows: alone, or behind a slug and "-". */
  get_unique_id_in_url(): string | null {
    const id = this.get_pieces().path?.[1]?.split('-').at(-1);
    return is_UUID(id) ? id : null;
  }

  get_slug_in_url(): string | null {
    const segment = this.get_pieces().path?.[1];
    return segment === undefined || this.get_unique_id_in_url()
      ? null
      : decode_uri_component(segment);
  }

  get_canonical_url(): string {
    const { protocol, hostname, pathname = '' } = this.parsed_url();
    return `${protocol}//${hostname}${pathname}`;
  }

  /** What is escaped already stays as it is. */
  standardize_unicode_url(): string {
    const [, before = '', path = '', query = '', hash = ''] =
      /^([^/?#]*\/\/[^/?#]*)?([^?#]*)(\?[^#]*)?(#.*)?$/s.exec(this.base_url) ?? [];
    return before + ascii(path) + ascii(query) + hash;
  }
}

const ascii = (part: string): string =>
  /[^\0-\x7f]/.test(part) ? well_formed(part).replace(/[^%]+/g, encodeURI) : part;

/** The version whose database the version uses. */
export function get_db_version(app_version: string): string {
  if (isLiveVersion(app_version)) return LIVE_VERSION;
  const has_own_database = is_private(app_version) || TEMPLATE_VERSIONS.includes(app_version);
  return has_own_database ? app_version : TEST_VERSION;
}

export const get_db_display = (app_version: string): string =>
  get_db_version(app_version) === TEST_VERSION
    ? DEVELOPMENT_ENVIRONMENT_DISPLAY
    : LIVE_ENVIRONMENT_DISPLAY;

export const get_primary_version = (app_version: string): string =>
  isLiveVersion(app_version) ? LIVE_VERSION : TEST_VERSION;

/** Whether the app's definition is part of the platform. */
export const is_hardcode = (appname: string, app_version?: string | null): boolean =>
  is_hardcoded(appname) && !is_private(app_version);

const is_private = (app_version?: string | null): boolean =>
  !!app_version?.startsWith(client_config.private_version_prefix);

export const live_key = (): string =>
  `${client_config.env} ${get_vantor_hostname()} ${client_config.hostname_modifier ?? ''}`;
