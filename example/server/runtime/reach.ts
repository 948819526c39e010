import { lookup } from 'node:dns';
import { BlockList, isIP, type LookupFunction } from 'node:net';
import { networkInterfaces } from 'node:os';

const list = (ranges: Array<[address: string, prefix: number]>): BlockList => {
  const made = new BlockList();
  for (const [address, prefix] of ranges) made.addSubnet(address, prefix, family_of(address));
  return made;
};
const family_of = (address: string) => (isIP(address) === 6 ? 'ipv6' : 'ipv4');

/** What nobody reaches from elsewhere (RFC 6890). */
const not_public = list([
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['224.0.0.0', 3],
  ['::', 127],
  ['fc00::', 7],
  ['fe80::', 10],
  ['ff00::', 8],
]);

/** This machine, by whatever address. */
function is_here(address: string): boolean {
  const own = Object.values(networkInterfaces()).flatMap((known) => known ?? []);
  const here = list([
    ['127.0.0.0', 8],
    ['::', 127],
  ]);
  for (const { address: one, family } of own)
    here.addAddress(one, family === 'IPv6' ? 'ipv6' : 'ipv4');
  return here.check(address, family_of(address));
}

/** Everybody may read the files that the app keeps, and they are on this machine. */
const is_file = ({ pathname }: URL): boolean => pathname.startsWith('/storage/');

function check(address: string, url: URL): void {
  const is_own = is_here(address);
  if (is_own ? is_file(url) : !not_public.check(address, family_of(address))) return;
  throw Object.assign(new Error(`${url.host} is not a public address`), { code: 'EACCES' });
}

/**
 * For addresses that a user may have chosen: the server's own network is not for him. Names are
 * checked when they are looked up for the connection, since a second answer may be another one.
 */
export function only_public(url: URL): LookupFunction {
  // Without a name, nothing is looked up.
  const address = url.hostname.replace(/^\[|\]$/g, '');
  if (isIP(address)) check(address, url);
  return (name, options, callback) =>
    lookup(name, options, (error, found, family) => {
      try {
        if (!error)
          for (const one of [found].flat()) check(typeof one === 'string' ? one : one.address, url);
        callback(error, found, family);
      } catch (refusal) {
        callback(refusal as NodeJS.ErrnoException, found, family);
      }
    });
}

/** Tells which hosts the author has written into the app, its private settings included. */
export function hosts_in(definition: string): (url: URL) => boolean {
  const text = definition.toLowerCase().replace(/:(80|443)\b/g, '');
  const is_part = (letter = '') => /[\w.:-]/.test(letter);
  return ({ host }) => {
    // Any word may be the name of a machine nearby.
    const written = /[.:]/.test(host) ? host : `//${host}`;
    for (let at = text.indexOf(written); at >= 0; at = text.indexOf(written, at + 1)) {
      if (!is_part(text[at - 1]) && !is_part(text[at + written.length])) return true;
    }
    return false;
  };
}
