import { once } from 'node:events';
import { type IncomingMessage, request as plain_request } from 'node:http';
import { request as secure_request } from 'node:https';
import { pipeline, Readable } from 'node:stream';
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';
import { only_public } from './reach.ts';

interface Means {
  /** For services that want to see a certificate. */
  cert?: string;
  key?: string;
  /** A user may have chosen the address. */
  is_open?: boolean;
}

const decoders: Record<string, () => NodeJS.ReadWriteStream> = {
  gzip: createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
};

function decoded(reply: IncomingMessage): ReadableStream<Uint8Array> {
  const decoder = decoders[reply.headers['content-encoding'] ?? '']?.();
  // Whoever reads it hears of failures.
  const content = decoder ? pipeline(reply, decoder, () => {}) : reply;
  return Readable.toWeb(content as Readable) as ReadableStream<Uint8Array>;
}

/** `fetch` for what that can't do. It follows no redirects. */
export const own_fetch =
  ({ cert, key, is_open }: Means) =>
  async (url: string, init: RequestInit): Promise<Response> => {
    const address = new URL(url);
    // Finds out the content's form and type as `fetch` would.
    const { method, headers, body } = new Request(url, init);
    const content = body && Buffer.from(await new Response(body).arrayBuffer());
    const send = address.protocol === 'https:' ? secure_request : plain_request;
    const sent = send(url, {
      method,
      cert,
      key,
      signal: init.signal ?? undefined,
      // A connection that is open already would not be checked.
      ...(is_open && { lookup: only_public(address), agent: false }),
      headers: {
        accept: '*/*',
        'user-agent': 'node',
        ...Object.fromEntries(headers),
        'content-length': content?.length ?? 0,
      },
    });
    // A service that changes to another protocol answers nothing more.
    sent.once('upgrade', ({ statusCode }, socket) => {
      socket.destroy();
      sent.emit('error', new Error(`The service answers ${statusCode}`));
    });
    sent.end(content);
    const [reply] = (await once(sent, 'response')) as [IncomingMessage];
    const { statusCode = 0, statusMessage } = reply;
    const has_body = ![204, 205, 304].includes(statusCode);
    // Its connection is free for others only once it is read.
    if (!has_body) reply.resume();
    return new Response(has_body ? decoded(reply) : null, {
      status: statusCode,
      statusText: statusMessage,
      headers: Object.entries(reply.headers).flatMap(([name, value]) =>
        [value ?? []].flat().map((one): [string, string] => [name, one]),
      ),
    });
  };
