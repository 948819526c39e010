import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { isIPv6 } from 'node:net';
import { networkInterfaces } from 'node:os';
import { pipeline } from 'node:stream/promises';
import { setTimeout as pause } from 'node:timers/promises';
import { HOUR_MS } from '../../src/constants/time.ts';
import type { Definition } from '../app/ship.ts';
import { answer } from './answer.ts';
import type { EditorVersions } from './authors/editor_versions.ts';
import type { Versions } from './authors/versions.ts';
import { certificate } from './certificate.ts';
import type { Store } from './data/store.ts';
import { type Incoming, path_of, read_request } from './incoming.ts';
import type { Mail } from './messages/mails.ts';
import type { Push } from './messages/pushes.ts';
import type { Order } from './misbehaviour.ts';
import { error_reply } from './refusal.ts';
import { start_catalogue } from './services/catalogue.ts';
import { take_port } from './take_port.ts';
import { database_at } from './visit.ts';
import { open_world, type WorldOptions } from './world.ts';

export interface RunningServer {
  url: string;
  /** A public service of books, for apps to call (`catalogue`). */
  catalogue_url: string;
  /** What it answers, each with its method: "POST /user/hi". */
  paths: string[];
  /** Of a server with HTTPS: what a client has to trust. */
  certificate?: string;
  /** Has the next requests to one path go wrong. */
  misbehave(order: Order): void;
  /** Makes, changes and deletes things; tells every open app. */
  write: Store['write'];
  /** Signs a user in: the `Cookie` header with which his requests come. */
  session(user_id: string): string;
  /** The `Cookie` header with which the requests of the app's author come, who may edit it. */
  author(): string;
  /** What has become of the app's file, if it is another than at the last start. */
  changed_file: Versions['changed_file'];
  /** What authors have in their editor beyond that. */
  unpublished: EditorVersions['unpublished'];
  /** What the app has written, the oldest first. Nobody sends them. */
  mails: Mail[];
  /** Its push messages: each once for each device. */
  pushes: Push[];
  /** Lets a phone upload pictures for an hour, as workflows do. */
  upload_token(): string;
  /**
   * From now on it is the server of this app, written as `example/app` is. The data stay. Phones that
   * run another version of it hear of the new one, and may take it over the air.
   */
  serve(definition: Definition): void;
  /** Takes nothing new, and waits for a while until what it does is done. Then it closes. */
  end(): Promise<void>;
  close(): Promise<void>;
}

/** In milliseconds. Whoever ends servers gives them some time, and then kills them. */
const LONGEST_END = 9000;

/**
 * In milliseconds. Proxies keep a connection for a minute, and whoever sends over one that is just being closed
 * gets no answer.
 */
const LONGEST_IDLE = 75_000;

/** In milliseconds, until a request has come. Films are uploaded over slow networks. */
const LONGEST_REQUEST = HOUR_MS;

/** As hosts they stand for all addresses of the machine. */
const ANYWHERE = ['0.0.0.0', '::'];

interface ServerOptions extends Incoming, WorldOptions {
  port?: number;
  catalogue_port?: number;
  host?: string;
  https?: boolean;
  /** Told of every request, its body unread, with the reply that is about to be sent. */
  watch?: (request: Request, response: Response) => void;
}

/** Takes the ports of the server and of its catalogue: whatever is opened behind them knows where it is. */
async function take_ports(options: ServerOptions) {
  const { port = 0, catalogue_port, host = '127.0.0.1', https = false } = options;
  const identity = https ? await certificate(host) : undefined;
  const server = identity ? createSecureServer(identity) : createServer();
  const catalogue = await start_catalogue(catalogue_port, host);
  const own_port = await take_port(server, port, host).catch(async (error) => {
    await catalogue.close();
    throw error;
  });
  const known = ANYWHERE.includes(host) ? own_address() : host;
  const name = isIPv6(known) ? `[${known}]` : known;
  return {
    server,
    certificate: identity?.cert,
    place: {
      url: `${https ? 'https' : 'http'}://${name}:${own_port}`,
      catalogue_url: `http://${name}:${catalogue.port}`,
    },
    async close(): Promise<void> {
      await catalogue.close();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

/** Starts a server with a world of its own: nothing is shared between two of them. */
export async function startServer(options: ServerOptions = {}): Promise<RunningServer> {
  const ports = await take_ports(options);
  try {
    return await serve_at(ports, options);
  } catch (error) {
    await ports.close();
    throw error;
  }
}

/** Phones that come back connect already: until requests are heard, nothing may be waited for here. */
async function serve_at(
  { server, place, ...ports }: Awaited<ReturnType<typeof take_ports>>,
  options: ServerOptions,
): Promise<RunningServer> {
  const { watch } = options;
  const world = open_world(options, place);

  /** The way of each request: it is read, answered by the room that has its address, and sent. */
  async function handle(incoming: IncomingMessage): Promise<Response> {
    const request = await read_request(incoming, options);
    const path = path_of(request.url);
    const unread = watch && request.clone();
    await world.ready(database_at(request.url));
    const response = await world.ordered.answer(path, () => answer(request, path, world));
    if (!world.allows_frames()) keep_to_own_frames(response);
    if (unread) watch(unread, response);
    return response;
  }

  const answers = new Set<Promise<void>>();
  server.on('request', (incoming: IncomingMessage, outgoing: ServerResponse) => {
    const answer = handle(incoming)
      .catch(error_reply)
      .then((response) => send(response, outgoing))
      .catch(() => void outgoing.destroy())
      .finally(() => answers.delete(answer));
    answers.add(answer);
  });
  server.on('upgrade', world.news.connect);
  server.keepAliveTimeout = LONGEST_IDLE;
  server.requestTimeout = LONGEST_REQUEST;

  await world.go_on();

  async function close(): Promise<void> {
    void world.stop();
    world.news.close();
    await ports.close();
    world.store.close();
  }

  return {
    ...place,
    paths: Object.keys(world.routes),
    mails: world.mails,
    pushes: world.pushes,
    certificate: ports.certificate,
    misbehave: world.ordered.misbehave,
    write: world.store.write,
    session: world.session,
    author: world.author,
    changed_file: world.versions.changed_file,
    unpublished: world.unpublished,
    upload_token: world.upload_token,
    serve(definition) {
      world.versions.take_file(definition);
      // Whoever calls this has phones with the same definition.
      world.versions.fetched();
    },
    async end() {
      server.close();
      const is_done = Promise.all([world.stop(), ...answers]);
      await Promise.race([is_done, pause(LONGEST_END, undefined, { ref: false })]);
      await close();
    },
    close,
  };
}

/** By which phones in the same network find this machine. */
function own_address(): string {
  const known = Object.values(networkInterfaces()).flatMap((addresses) => addresses ?? []);
  return (
    known.find(({ family, internal }) => family === 'IPv4' && !internal)?.address ?? 'localhost'
  );
}

/** In a frame, another site's page could lead the hand of whoever is signed in here. */
function keep_to_own_frames({ headers }: Response): void {
  if (!headers.get('content-type')?.startsWith('text/html')) return;
  if (headers.has('content-security-policy')) return;
  headers.set('content-security-policy', "frame-ancestors 'self'");
}

async function send(response: Response, outgoing: ServerResponse): Promise<void> {
  outgoing.writeHead(response.status, [...response.headers].flat());
  if (response.body) await pipeline(response.body, outgoing);
  else outgoing.end();
}
