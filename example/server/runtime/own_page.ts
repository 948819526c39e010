import { PageData } from '@/lang/evaluation/state_keys';
import { or_throw } from '@/lib';
import type { Call, Host } from './host.ts';

/** Whether the address is one of the app's. Whoever asks names the page, and may name any. */
export function is_own({ host, hostname, port }: URL, server: Pick<Host, 'url'>): boolean {
  const own = new URL(server.url());
  const is_this_machine = port === own.port && /(^|\.)localhost$/.test(hostname);
  return host === own.host || is_this_machine || hostname === or_throw().app().domain();
}

/** What the server knows by itself, though phones tell it, too. */
const KNOWN_HERE = ['Website Home', 'This Url', 'Website Admin Email', 'AppIsTest', 'AppVersion'];
const known_keys = new Set(KNOWN_HERE.map(PageData));

/**
 * The call as if the app's own page had made it. Mails lead there, with tokens that open accounts: nobody has one
 * sent to a user that leads elsewhere.
 */
export function on_own_page(call: Call, host: Host): Call {
  const { page_url = '', client_state } = call;
  const values = Object.entries(client_state.values).filter(([key]) => !known_keys.has(key));
  return {
    ...call,
    page_url: own_address(page_url, host),
    client_state: { ...client_state, values: Object.fromEntries(values) },
  };
}

/** As browsers read it: some mail programs take `https://shop.example\\.evil.example/` for another host. */
function own_address(page_url: string, host: Host): string {
  const page = URL.parse(page_url);
  if (page && is_own(page, host)) return page.href;
  const home = new URL(`${host.home()}/`);
  return page
    ? Object.assign(home, { pathname: page.pathname, search: page.search }).href
    : home.href;
}
