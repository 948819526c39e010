import { constants } from 'node:buffer';
import type { IncomingMessage } from 'node:http';
import { Readable } from 'node:stream';
import { app_named } from './addresses.ts';
import { bad_request, Refusal } from './refusal.ts';
import { refuse_many_values } from './weight.ts';

/** A header that the server itself adds to requests. */
export const CLIENT_ADDRESS = 'x-client-address';

/** In bytes: of one, and of all that are arriving. */
const LARGEST_BODY = 100_000_000;
const MOST_ARRIVING = 600_000_000;
/** Takes files of any size, and reads them piece by piece. */
const STORAGE = '/storage';
/** The older way of uploads, where a file has to fit into one text. */
const FILE_IN_TEXT = '/fileupload';
/** They change, or tell, what concerns the developer alone. */
const FOR_TESTS = ['/misbehave', '/publish', '/devices'];
/** Who sends a whole app there is known before it is looked at. */
const FOR_AUTHORS = '/appeditor/';

export interface Incoming {
  /** These addresses answer, too, for whoever tries the app on this machine. */
  for_tests?: boolean;
  /**
   * The server stands behind a proxy, which tells the client's address in this header. Such a proxy
   * may speak HTTPS in the server's place, and tells so in "X-Forwarded-Proto".
   */
  address_header?: string;
  /**
   * Where everybody finds the server, when that isn't its own address. There are the app's web pages, and there
   * lead the links in mails. What the proxy makes of the host doesn't matter.
   */
  address?: string;
}

/** The path without the version of the app. */
export const path_of = (url: string): string =>
  new URL(url).pathname.replace(/^\/version-[^/]+/, '');

/** What a client sends, unless it may not. */
export async function read_request(
  incoming: IncomingMessage,
  { for_tests = false, address_header, address: told }: Incoming = {},
): Promise<Request> {
  const { headers, socket, method = 'GET' } = incoming;
  const told_by_proxy = (name: string) => (address_header ? last_of(headers[name]) : undefined);
  const client = told_by_proxy(address_header?.toLowerCase() ?? '') || socket.remoteAddress;
  const is_secure = 'encrypted' in socket || told_by_proxy('x-forwarded-proto') === 'https';
  const scheme = is_secure ? 'https' : 'http';
  const is_here = !told || app_named(headers.host);
  const origin = is_here ? `${scheme}://${headers.host}` : new URL(told).origin;
  const address = origin + incoming.url;
  if (!URL.canParse(address)) throw bad_request(`${address} is no address`);
  const path = path_of(address);
  const is_upload = method === 'POST' && path === STORAGE;
  const most = path === FILE_IN_TEXT ? constants.MAX_STRING_LENGTH : LARGEST_BODY;
  const body = is_upload ? undefined : await read_body(incoming, most);
  try {
    refuse_strangers(incoming, origin, path, for_tests);
  } catch (error) {
    incoming.resume();
    throw error;
  }
  const is_whole_app = path.startsWith(FOR_AUTHORS) || FOR_TESTS.includes(path);
  if (body && !is_whole_app) refuse_many_values(body);
  try {
    return new Request(address, {
      method,
      headers: { ...(headers as Record<string, string>), [CLIENT_ADDRESS]: client ?? '' },
      body: body ? (body.length > 0 ? body : undefined) : as_stream(incoming),
      duplex: 'half',
    } as RequestInit);
  } catch (error) {
    throw bad_request(String(error));
  }
}

/** A proxy adds what it knows behind what it was told. */
const last_of = (header: string | string[] = ''): string =>
  [header].flat().join().split(',').at(-1)?.trim() ?? '';

const as_stream = (incoming: IncomingMessage) =>
  Readable.toWeb(incoming) as ReadableStream<Uint8Array<ArrayBuffer>>;

interface Arriving {
  chunks: Buffer[];
  size: number;
  refusal?: Refusal;
}
const arriving = new Set<Arriving>();
let arrived = 0;

/** Reads on to the end in any case: a client that is still sending hears no answer. */
async function read_body(incoming: IncomingMessage, most: number): Promise<Buffer<ArrayBuffer>> {
  const body: Arriving = { chunks: [], size: 0 };
  arriving.add(body);
  try {
    for await (const chunk of incoming) {
      if (body.refusal) continue;
      body.chunks.push(chunk);
      body.size += chunk.length;
      arrived += chunk.length;
      if (body.size > most) refuse(body, 413, 'The body is too large');
      // Some may never end. The largest gives way to the others.
      if (arrived > MOST_ARRIVING) refuse(largest(), 503, 'The server has too much to read');
    }
    if (body.refusal) throw body.refusal;
    return Buffer.concat(body.chunks);
  } finally {
    drop(body);
  }
}

const largest = () => [...arriving].reduce((one, other) => (other.size > one.size ? other : one));

function refuse(body: Arriving, status: number, message: string): void {
  body.refusal = new Refusal(status, 'ClientError', message);
  drop(body);
}
function drop(body: Arriving): void {
  if (arriving.delete(body)) arrived -= body.size;
  body.chunks = [];
}

/** A browser tells whose page asks, apps tell nothing. */
function refuse_strangers(
  { headers, method, socket }: IncomingMessage,
  own_origin: string,
  path: string,
  for_tests: boolean,
): void {
  const { host = '', origin } = headers;
  const is_own_page =
    !origin || origin === own_origin || (URL.canParse(origin) && new URL(origin).host === host);
  if (method !== 'GET' && !is_own_page) {
    throw new Refusal(403, 'ClientError', `Pages of ${origin} may not ask this`);
  }
  // Any site may give this machine a name of its own.
  const is_local =
    socket.remoteAddress === socket.localAddress &&
    /^(\[[\da-f:]+\]|[\d.]+|([\w-]+\.)*localhost)(:\d+)?$/i.test(host);
  if (FOR_TESTS.includes(path) && !(for_tests && is_local)) {
    throw new Refusal(403, 'ClientError', `${path} answers on the server's own machine, for tests`);
  }
}
