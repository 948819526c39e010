/*
 * Sends a request through Node's `https` client, which can present a client certificate, and turns
 * the reply into a web `Response`, so that callers can use it like `fetch`. The content is read
 * whole before it is sent, while the reply's body is streamed.
 */
import { once } from 'node:events';
import type { IncomingMessage } from 'node:http';
import { request } from 'node:https';
import { Readable } from 'node:stream';

interface Certificate {
  cert?: string;
  key?: string;
}

/** `fetch` for services that want to see a certificate. It follows no redirects. */
export const certified_fetch =
  ({ cert, key }: Certificate) =>
  async (url: string, init: RequestInit): Promise<Response> => {
    // Finds out the content's form and type as `fetch` would.
    const { method, headers, body } = new Request(url, init);
    // Held in memory so that its length is known for the `content-length` header.
    const content = body && Buffer.from(await new Response(body).arrayBuffer());
    const sent = request(url, {
      ...{ method, cert, key, signal: init.signal ?? undefined },
      headers: { ...Object.fromEntries(headers), 'content-length': content?.length ?? 0 },
    });
    sent.end(content);
    // `once` also rejects when the request emits an error, so a failed connection rejects the
    // caller's promise.
    const [reply] = (await once(sent, 'response')) as [IncomingMessage];
    const { statusCode = 0, statusMessage } = reply;
    // The `Response` constructor throws if it gets a body with one of these statuses, even an
    // empty stream.
    const has_body = ![204, 205, 304].includes(statusCode);
    return new Response(has_body ? (Readable.toWeb(reply) as ReadableStream<Uint8Array>) : null, {
      ...{ status: statusCode, statusText: statusMessage },
      headers: Object.entries(reply.headers).flatMap(([name, value]) =>
        [value ?? []].flat().map((one): [string, string] => [name, one]),
      ),
    });
  };
