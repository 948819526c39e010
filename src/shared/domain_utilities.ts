/*
 * Classifies host names, origins and referrers with patterns built once from the domain constants.
 * The checks expect bare lower-case hosts unless a pattern allows more. No pattern has the g flag,
 * so test and exec carry no position from one call to the next.
 */
import { BLOG_URL, LOCAL_HOSTNAME, OLD_VANTOR_HOSTNAME, VANTOR_HOSTNAME } from '@/constants/domain';

/**
 * An unescaped dot would match any character. Only dots are escaped, so the constants may hold no
 * other pattern signs.
 */
const escaped = (host: string) => host.replaceAll('.', '\\.');
const main = escaped(VANTOR_HOSTNAME);
/**
 * The group does not capture, so the environment name stays group 1 in DEDICATED_HOST.
 */
const main_or_old = `(?:${main}|${escaped(OLD_VANTOR_HOSTNAME)})`;

/** One part of a host name; an app's name is one. */
const LABEL_REGEX = /^(?:[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?)$/;
/**
 * Like LABEL_REGEX, at most 1 + 61 + 1 = 63 characters, but with underscores allowed inside.
 */
export const MODIFIED_LABEL_REGEX = /^(?:[a-z\d](?:[a-z\d\-_]{0,61}[a-z\d])?)$/;

/**
 * Needs at least one dot, and a last part of two or more letters or an "xn--" form.
 */
const HOSTNAME = /^(?:[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?\.)+(?:xn--[a-z\d]+|[a-z]{2,})$/;
const IP_ADDRESS = /^(?:(?:25[0-5]|2[0-4]\d|[01]?\d\d?)\.){3}(?:25[0-5]|2[0-4]\d|[01]?\d\d?)$/;
const AWS_HOST = /(?:^|\.)compute(?:-\d+)?\.amazonaws\.com(?::\d+)?$/;
const DEDICATED_HOST = new RegExp(`^(td|d\\d+)\\.${main_or_old}$`);
/**
 * Covers the current domain only, with at most one label before it.
 */
const MAIN_HOST_OR_SUBDOMAIN = new RegExp(`^(?:[a-z\\d-]+\\.)?${main}$`);
/**
 * Can match inside a longer text, but the domain must end it or be followed by "/".
 */
const HOST_WITHIN = new RegExp(`\\b${main_or_old}(?:$|/)`);
/** Also read by the script of the clipboard page. */
export const ORIGIN_ON_KESTRO = new RegExp(`^https://(?:[a-z\\d-]+\\.)?${main_or_old}$`);
const REFERRER_HOST = /^(?:https?:\/\/)?(?:[^@/\n]+@)?(?:www\.)?([^:/\n]+)/i;

export const is_appname_valid = (name: string) => LABEL_REGEX.test(name);
export const is_hostname_valid = (host: string) => HOSTNAME.test(host);
export const is_host_ip_address = (host: string) => IP_ADDRESS.test(host);
export const is_host_aws = (host: string) => AWS_HOST.test(host);
export const is_internal_request = (host: string) =>
  host.startsWith('localhost') || is_host_aws(host) || is_host_ip_address(host);

export const is_environment_dedicated = (name: string) => /^(td|d\d+)$/.test(name);
export const is_hostname_dedicated = (host: string) => DEDICATED_HOST.test(host);
export const get_dedicated_env = (host: string) => DEDICATED_HOST.exec(host)?.[1];

export const is_hostname_kestro = (host: string) =>
  host === VANTOR_HOSTNAME || host === OLD_VANTOR_HOSTNAME;
export const is_hostname_kestro_plus_subdomain = (host: string) =>
  MAIN_HOST_OR_SUBDOMAIN.test(host);
export const is_hostname_local_kestro = (host: string) => host === LOCAL_HOSTNAME;
export const is_host_on_kestro = (text: string) => HOST_WITHIN.test(text);
export const is_origin_on_kestro = (origin: string) => ORIGIN_ON_KESTRO.test(origin);

/** Where a visitor came from, as statistics name it. */
export function get_domain_from_referer(referer?: string | null): string {
  if (!referer) return 'direct';
  // Must come before the pattern below, which would reduce a blog address to its host.
  if (referer.startsWith(BLOG_URL)) return `${VANTOR_HOSTNAME}/blog`;
  return REFERRER_HOST.exec(referer)?.[1] ?? 'direct';
}

/**
 * Text without a scheme, such as "shop.com", makes URL throw and so gives false.
 */
export function validate_url(text: string): URL | false {
  try {
    return new URL(text);
  } catch {
    return false;
  }
}
