/** The app's server, as far as it makes calls to outside services: a test has it answer. */
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import type { ProxyCallRequest } from '../src/lang/contracts/api_call.ts';
import type { StreamEvent } from '../src/lang/contracts/stream.ts';

export type Answer<Asked = ProxyCallRequest> = (asked: Asked, reply: ServerResponse) => void;

export async function start_proxy_server<Asked = ProxyCallRequest>() {
  const asked: Asked[] = [];
  let answer: Answer<Asked> = (_, reply) => void reply.writeHead(404).end();
  const server = createServer(async (request, reply) => {
    // A phone looks first whether the server can be reached.
    if (request.method !== 'POST') return void reply.end();
    const body = (await json(request)) as Asked;
    asked.push(body);
    answer(body, reply);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  return {
    url: `http://127.0.0.1:${port}`,
    /** What it was sent, in order. */
    asked,
    answer_with(next: Answer<Asked>) {
      answer = next;
      asked.length = 0;
    },
    close: () => {
      server.closeAllConnections();
      server.close();
    },
  };
}

/** For `answer_with`: the reply as it is, or an error. */
export const reply_with =
  (body: object, status = 200): Answer<unknown> =>
  (_, reply) =>
    void reply.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));

/** Begins to stream. The function that it gives writes an event of the child, or of the whole. */
export function open_stream(reply: ServerResponse) {
  reply.writeHead(200, { 'content-type': 'text/event-stream' });
  return ({ event, data }: StreamEvent, child = 'call') => {
    const text = typeof data === 'string' ? data : JSON.stringify(data);
    const lines = text.split('\n').map((line) => `data: ${line}\n`);
    reply.write(`event: ${child ? `${event} ${child}` : event}\n${lines.join('')}\n`);
  };
}
