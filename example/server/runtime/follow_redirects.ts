export type Send = (url: string, init: RequestInit) => Promise<Response>;

const MOST_REDIRECTS = 20;

/**
 * Goes where a service sends its callers. Any header, the content and a certificate may hold keys
 * that are this service's alone, so no other host gets them. Content that it would need is a reason
 * to stay: then the redirect itself is the reply.
 */
export async function follow_redirects(
  send: Send,
  url: string,
  init: RequestInit,
  send_elsewhere: Send,
): Promise<Response> {
  let request: RequestInit = { ...init, redirect: 'manual' };
  let send_to = send;
  let address = new URL(url);
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    const reply = await send_to(address.href, request);
    const way = [301, 302, 303, 307, 308].includes(reply.status) && reply.headers.get('location');
    if (!way) return reply;
    const next = new URL(way, address);
    if (asks_anew(reply.status, request.method)) {
      const headers = only(request.headers, (name) => !name.startsWith('content-'));
      request = { ...request, method: 'GET', headers, body: undefined };
    }
    if (!is_same_service(address, next)) {
      if (request.body != null) return reply;
      request = { ...request, headers: only(request.headers, (name) => /^accept\b/.test(name)) };
      send_to = send_elsewhere;
    }
    await reply.body?.cancel();
    address = next;
  }
  throw new Error('Exceeded maxRedirects');
}

/** Whether the result of an order is to be read elsewhere, as browsers understand it. */
const asks_anew = (status: number, method?: string): boolean =>
  status === 303 ? method !== 'HEAD' : status < 303 && method === 'POST';

const is_same_service = (from: URL, to: URL): boolean =>
  to.host === from.host && (to.protocol === from.protocol || to.protocol === 'https:');

const only = (headers: HeadersInit | undefined, keep: (name: string) => boolean): HeadersInit =>
  [...new Headers(headers)].filter(([name]) => keep(name));
