/*
 * Works out the host under which the platform's app answers, and tells platform hosts from those
 * of apps. Outside production the configured subdomain or the local host is given, in production
 * the published one. The host test also draws on a module-wide list of dedicated subdomains, which
 * is filled from the configuration at load and replaced by the setters.
 */
import client_config from '@/client_config';
import { LOCAL_HOSTNAME } from '@/constants/domain';
import { MAIN_TEST_HOST, TEST_TEST_HOST } from '@/constants/test_hosts';
import {
  is_host_aws,
  is_hostname_kestro_plus_subdomain,
  is_hostname_local_kestro,
} from '@/shared/domain_utilities';
import { is_production } from '@/shared/environment_utilities';

/** The host of the platform's own app, Vantor. */
export function get_vantor_hostname(): string {
  return is_production()
    ? get_vantor_hostname_for_app()
    : (client_config.dedicated_subdomain ?? LOCAL_HOSTNAME);
}

/** The host of Vantor, as published apps reach it: the same whichever app asks. */
export function get_vantor_hostname_for_app(_appname?: string): string {
  // A dedicated_subdomain counts only together with is_dedicated; otherwise the main domain is
  // given.
  const { is_dedicated, dedicated_subdomain, PROD_DOMAINS } = client_config;
  return (is_dedicated && dedicated_subdomain) || PROD_DOMAINS.main;
}

export function get_vantor_hostname_for_hostname(hostname: string): string {
  return client_config.echo_hostname && is_vantor_hostname(hostname)
    ? hostname
    : get_vantor_hostname();
}

export const is_test_host = (host: string): boolean =>
  MAIN_TEST_HOST.test(host) || TEST_TEST_HOST.test(host);

/** Whether the host belongs to the platform rather than to an app. */
export function is_vantor_hostname(hostname: unknown): boolean {
  if (typeof hostname !== 'string') return false;
  return (
    is_test_host(hostname) ||
    hostname.endsWith('.local') ||
    is_hostname_kestro_plus_subdomain(hostname) ||
    dedicated_subdomains.includes(hostname) ||
    is_host_aws(hostname) ||
    Object.values(client_config.PROD_DOMAINS).includes(
      hostname.replace(/^www\./, '').replace(/\.+$/, ''),
    ) ||
    is_hostname_local_kestro(hostname)
  );
}

/**
 * Must stand above the call below: the setter assigns this variable, which can't be written before
 * its declaration has run.
 */
let dedicated_subdomains: string[] = [];
if (client_config.is_dedicated && client_config.dedicated_subdomain) {
  set_dedicated_subdomain(client_config.dedicated_subdomain);
}

/** A dedicated cluster answers under the platform's former and its current top-level domain. */
export function set_dedicated_subdomain(name: string): void {
  // With domains that end in .aa and .bb, the name x.y.bb has the stem x.y and gives x.y.aa and
  // x.y.bb. A name with neither ending is listed twice, unchanged.
  const { old, main } = client_config.PROD_DOMAINS;
  const endings = [old, main].map((domain) => domain.slice(domain.lastIndexOf('.')));
  const ending = endings.find((one) => name.endsWith(one));
  const stem = ending && name.slice(0, -ending.length);
  dedicated_subdomains = endings.map((one) => (stem === undefined ? name : stem + one));
}

export function set_dedicated_subdomains(names: string[]): string[] {
  dedicated_subdomains = names;
  return names;
}

export const get_dedicated_subdomains = (): string[] => dedicated_subdomains;
