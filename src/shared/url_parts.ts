import { encode_uri_component } from '@/u/shared/uri';

/** An address taken apart. What it lacks is absent, so that a relative address is one too. */
export interface UrlParts {
  /** With its ":". */
  protocol?: string;
  /** Without the port. */
  hostname?: string;
  port?: string;
  pathname?: string;
  query?: Record<string, string>;
  /** Without its "#". */
  hash?: string;
}

const PARTS =
  /^([a-z][a-z\d+.-]*:)?(?:\/\/(?:[^/?#@]*@)?(\[[^\]]*\]|[^/?#:]*)(?::(\d*))?)?([^?#]*)(?:\?([^#]*))?(?:#(.*))?$/is;

export function parse_url(address: string): UrlParts {
  const [, protocol, hostname, port, pathname, query, hash] = PARTS.exec(address) ?? [];
  return {
    protocol: protocol?.toLowerCase(),
    hostname: hostname?.toLowerCase(),
    port: port || undefined,
    pathname: pathname || undefined,
    query: parse_query(query),
    hash,
  };
}

/** Has no prototype, since the names come from outside. Of two equal names the last counts. */
function parse_query(text?: string): Record<string, string> {
  const query: Record<string, string> = Object.create(null);
  // Where phones read one, a whole parser has to run first.
  if (text) for (const [name, value] of new URLSearchParams(text)) query[name] = value;
  return query;
}

export type QueryFields = Record<string, string | number | boolean | null | undefined>;

export function format_query(query: Record<string, unknown>): string {
  return Object.entries(query)
    .map(
      ([name, value]) =>
        `${encode_uri_component(name)}=${encode_uri_component(String(value ?? ''))}`,
    )
    .join('&');
}

/** The address with these fields behind those of its own query. */
export function add_query(address: string, fields?: Record<string, unknown> | null): string {
  const added = fields && format_query(fields);
  if (!added) return address;
  const [, start = '', hash = ''] = /^([^#]*)(.*)$/s.exec(address) ?? [];
  const joint = !start.includes('?') ? '?' : /[?&]$/.test(start) ? '' : '&';
  return start + joint + added + hash;
}
