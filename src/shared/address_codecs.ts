/*
 * Offers query-string and address functions built on the platform's URL and URLSearchParams.
 * Parsing turns an address into plain parts that formatting accepts again. Paths without a host
 * are parsed against a placeholder base, which is then kept out of the result.
 */
import type { AuthorValue } from '@/lang/contracts/values';

/** Codecs that plugin code expects by the names and forms that they have on servers. */

type Fields = Record<string, string | string[]>;

/** A name that comes more than once has a list. */
function parse_fields(text: string): Fields {
  const fields: Fields = {};
  // URLSearchParams drops one leading "?" itself, so a plain removal here would lose two from
  // "??a=1"; an empty piece before "&" is skipped.
  for (const [name, value] of new URLSearchParams(text.replace(/^\?/, '&'))) {
    // The own-property check keeps a field called "constructor" from picking up an inherited
    // function.
    const known = Object.hasOwn(fields, name) ? fields[name] : undefined;
    fields[name] = known === undefined ? value : [known, value].flat();
  }
  return fields;
}

const stringify_fields = (fields: Record<string, AuthorValue> | null | undefined): string =>
  Object.entries(fields ?? {})
    .flatMap(([name, value]) => [value].flat().map((one) => [name, one ?? '']))
    .map((pair) => pair.map((part) => encodeURIComponent(part)).join('='))
    .join('&');

export const querystring = {
  parse: parse_fields,
  decode: parse_fields,
  stringify: stringify_fields,
  encode: stringify_fields,
  escape: encodeURIComponent,
  unescape: decodeURIComponent,
};

/** Stands before an address that tells only a path. */
const NOWHERE = 'nowhere://nowhere';

/**
 * Throws where URL does. For a bare path the host fields are left out and href is the text as
 * given.
 */
function parse_address(address: string, with_fields = false) {
  const is_whole = /^[a-z][a-z\d+.-]*:/i.test(address);
  const { hash, search, pathname, href, ...rest } = read(new URL(address, NOWHERE));
  const place = is_whole ? rest : {};
  return {
    ...place,
    hash: hash || null,
    search: search || null,
    pathname,
    path: pathname + search,
    query: with_fields ? parse_fields(search) : search.slice(1) || null,
    href: is_whole ? href : address,
  };
}

/**
 * A URL has its parts as getters on the prototype, which a spread would not copy, so they are
 * named here.
 */
const read = ({ protocol, host, hostname, port, hash, search, pathname, href }: URL) => ({
  protocol,
  host,
  hostname,
  port: port || null,
  hash,
  search,
  pathname,
  href,
});

interface Parts {
  protocol?: string | null;
  host?: string | null;
  hostname?: string | null;
  port?: string | number | null;
  pathname?: string | null;
  search?: string | null;
  query?: AuthorValue;
  hash?: string | null;
}

function format_address(parts: Parts | URL): string {
  if (parts instanceof URL) return parts.href;
  const { protocol, hostname, port, pathname, search, query, hash } = parts;
  // A given host wins over hostname and port.
  const host = parts.host ?? (hostname ? `${hostname}${port ? `:${port}` : ''}` : '');
  const start = host ? `${protocol?.replace(/:?$/, ':') ?? ''}//${host}` : '';
  // A given search wins over query, so changing only the query of parsed parts has no effect while
  // search is set.
  const asked: string = search ?? (typeof query === 'string' ? query : stringify_fields(query));
  // Adds "?" only to non-empty text that lacks it: "c=d" becomes "?c=d". The hash must bring its
  // own "#".
  return `${start}${pathname ?? ''}${asked.replace(/^(?!\?|$)/, '?')}${hash ?? ''}`;
}

export const url = {
  URL,
  URLSearchParams,
  parse: parse_address,
  format: format_address,
  resolve(from: string, to: string): string {
    const { href } = new URL(to, new URL(from, NOWHERE));
    return href.startsWith(NOWHERE) ? href.slice(NOWHERE.length) : href;
  },
};
