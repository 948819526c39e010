/** A proxy as people put before a server: it speaks HTTPS, and asks with a host of its own. */
import { request } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { certificate } from '../example/server/certificate.ts';

/**
 * Call lead_to before the first request: it sets where requests go, and can change that while the
 * proxy runs.
 */
export async function start_proxy() {
  let server = '';
  const proxy = createServer(await certificate('127.0.0.1'), (asked, reply) => {
    const { url, method, headers } = asked;
    const { host } = new URL(server);
    // The path already begins with a slash, so the server's address must not end in one.
    const sent = request(server + url, { method, headers: { ...headers, host } }, (answer) => {
      reply.writeHead(answer.statusCode ?? 502, answer.headers);
      answer.pipe(reply);
    });
    sent.on('error', () => reply.destroy());
    // Passes the body on and, at its end, ends the request too.
    asked.pipe(sent);
  });
  proxy.on('upgrade', ({ url, headers }, socket) => {
    const { host } = new URL(server);
    const sent = request(server + url, { headers: { ...headers, host } });
    sent.on('upgrade', ({ rawHeaders }, other) => {
      // Names and values take turns in this list: 'Upgrade', 'websocket' becomes the line
      // "Upgrade: websocket". Node leaves the answer to an upgrade to its listener, so it is
      // written by hand.
      const lines = rawHeaders.map((text, at) => (at % 2 ? `${text}\r\n` : `${text}: `));
      socket.write(`HTTP/1.1 101 Switching Protocols\r\n${lines.join('')}\r\n`);
      socket.pipe(other).pipe(socket);
      for (const one of [socket, other]) one.on('error', () => {});
    });
    sent.on('error', () => socket.destroy());
    sent.end();
  });
  await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve));
  return {
    port: (proxy.address() as AddressInfo).port,
    lead_to(url: string): void {
      server = url;
    },
    close(): void {
      // Without this, connections kept open would hold up closing.
      proxy.closeAllConnections();
      proxy.close();
    },
  };
}
