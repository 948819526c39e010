import { createHash, hash, randomUUID } from 'node:crypto';
import type { Accounts } from '../accounts/accounts.ts';
import type { Sessions } from '../accounts/sessions.ts';
import type { Routes } from '../answer.ts';
import { body_of, list, long_text, number, optional, record, text } from '../body.ts';
import type { Privacy } from '../data/privacy.ts';
import type { Store } from '../data/store.ts';
import { bad_request, Refusal } from '../refusal.ts';
import { text_of_bytes } from '../runtime/text_of_bytes.ts';
import { Visit } from '../visit.ts';
import { read_form, text_of } from './form.ts';
import type { Uploaders } from './uploaders.ts';

/** A file that an address was handed out for. */
interface Announced {
  name: string;
  size: number;
  type: string;
  /** Of a private file: the thing that it belongs to, whose readers see it too. */
  thing_id?: string;
  database: string;
  /** Of the content, once it is there. */
  digest?: string;
}

interface World {
  store: Store;
  privacy: Privacy;
  sessions: Sessions;
  accounts: Accounts;
  uploaders: Uploaders;
}

const announcement = record({
  file_names: list(text),
  file_sizes: list(number),
  content_types: list(text),
  token: optional(text),
  attach_to_id: optional(text),
});
const single = { name: optional(text), attach_to: optional(text) };
const wanted_file = record({
  ...single,
  size: optional(number),
  content_type: optional(text),
  serialized_context: optional(record({ element_id: optional(text) })),
});
const whole_file = record({ ...single, contents: optional(long_text), type: optional(text) });

export type Files = ReturnType<typeof files>;

/** The app's file storage: it takes what it handed out an address for, and nothing else. */
export function files({ store, privacy, sessions, accounts, uploaders }: World) {
  const announced = known_files(store);

  function announce(request: Request, { name, ...more }: Omit<Announced, 'database'>) {
    const storage = `${new URL(request.url).origin}/storage`;
    const { database } = new Visit(request, sessions);
    const last = last_of(name);
    const key = randomUUID();
    announced.put(key, { name: last, ...more, database });
    return {
      url: storage,
      fields: { key, 'Content-Type': more.type, success_action_status: '204' },
      file_url: `${storage}/${key}/${encodeURIComponent(last)}`,
    };
  }

  async function announce_all(request: Request): Promise<Response> {
    const { file_names, file_sizes, content_types, token, attach_to_id } = await body_of(
      request,
      announcement,
    );
    if (!accounts.use_token('upload', String(token), true)) {
      throw new Refusal(403, 'Unauthorized', 'An upload needs the token of its workflow');
    }
    return Response.json(
      file_names.map((name, at) =>
        announce(request, {
          name,
          size: file_sizes[at] ?? 0,
          type: content_types[at] ?? '',
          thing_id: attach_to_id,
        }),
      ),
    );
  }

  async function announce_one(request: Request): Promise<Response> {
    const wanted = await body_of(request, wanted_file);
    const { name = '', size = 0, content_type = '', attach_to, serialized_context } = wanted;
    const most = uploaders.size_for(serialized_context?.element_id ?? '');
    if (!most) throw new Refusal(403, 'Unauthorized', 'Only an uploader of the app takes files');
    if (size > most) throw new Refusal(400, 'UserError', 'FILE_TOO_LARGE');
    return Response.json(
      announce(request, { name, size, type: content_type, thing_id: attach_to }),
    );
  }

  /** The older way: the whole file in one JSON body. */
  async function take_whole(request: Request): Promise<Response> {
    const wanted = await body_of(request, whole_file);
    const { name = '', contents = '', attach_to, type = '' } = wanted;
    const data = Buffer.from(contents, 'base64');
    if (data.length > uploaders.largest_size()) {
      // Phones know it by these words.
      const words = 'Error parsing request body: request entity too large';
      throw new Refusal(413, 'ClientError', words);
    }
    const { fields, file_url } = announce(request, {
      name,
      size: data.length,
      type,
      thing_id: attach_to,
    });
    await take(fields.key, announced.get(fields.key) as Announced, [data]);
    return Response.json(file_url);
  }

  /** Fields that come after the file are ignored, as storage services do. */
  const take_form = (request: Request): Promise<Response> =>
    read_form(request, async (parts) => {
      let key = '';
      for await (const { name, file_name, type, content } of parts) {
        if (name === 'key') key = await text_of(content);
        if (name !== 'file') continue;
        const known = announced.get(key);
        if (!known) break;
        const is_file = names_of(file_name).includes(known.name) && is_of_type(type, known.type);
        if (!is_file) throw not_announced(known);
        await take(key, known, content);
        return new Response(null, { status: 204 });
      }
      throw new Refusal(403, 'ClientError', 'No such upload was granted');
    });

  function give(request: Request, path: string): Response {
    const key = path.split('/')[0] ?? '';
    const known = announced.get(key);
    const not_there = () => new Refusal(404, 'ClientError', 'No such file');
    if (!known || !may_read(known, sessions.signed(request).user_id)) throw not_there();
    const { size, digest = '', thing_id } = known;
    const caching = {
      etag: `"${digest}"`,
      // What stands at an address never changes, but who may read it does.
      'cache-control': thing_id ? 'private, no-cache' : 'private, max-age=31536000, immutable',
    };
    if (digest && request.headers.get('if-none-match') === caching.etag) {
      return new Response(null, { status: 304, headers: caching });
    }
    // Some devices play no film of which they can't have a part.
    const part = part_asked(request, size);
    if (part && part.from >= part.to) {
      return new Response(null, { status: 416, headers: { 'content-range': `bytes */${size}` } });
    }
    const { from, to } = part ?? { from: 0, to: size };
    const content = store.file(key, from, to);
    if (!content) throw not_there();
    return new Response(content, {
      status: part ? 206 : 200,
      headers: {
        ...caching,
        ...(part && { 'content-range': `bytes ${from}-${to - 1}/${size}` }),
        'accept-ranges': 'bytes',
        'content-type': known.type || 'application/octet-stream',
        'content-length': String(to - from),
        'content-disposition': `inline; filename*=UTF-8''${encodeURIComponent(known.name)}`,
        // A page that somebody has uploaded runs no scripts as the app.
        'content-security-policy': 'sandbox',
        'x-content-type-options': 'nosniff',
      },
    });
  }

  /** Stores the file, unless it isn't the one that was announced, or another one was stored. */
  async function take(
    key: string,
    known: Announced,
    content: AsyncIterable<Buffer> | Buffer[],
  ): Promise<void> {
    const upload = `${key} ${randomUUID()}`;
    const hash = createHash('sha256');
    let size = 0;
    try {
      for await (const part of in_large_parts(content)) {
        size += part.length;
        if (size > known.size) throw not_announced(known);
        hash.update(part);
        store.add_to_file(upload, part);
      }
      if (size !== known.size) throw not_announced(known);
      const digest = hash.digest('hex');
      const { digest: stored = digest } = announced.get(key) ?? {};
      // The key stands in the file's address. Who sends it again has not heard the first answer.
      if (stored !== digest) throw new Refusal(403, 'ClientError', 'This upload is done');
      store.together(() => {
        store.drop_file(key);
        store.rename_file(upload, key);
        announced.put(key, { ...known, digest });
      });
    } finally {
      store.drop_file(upload);
    }
  }

  const may_read = ({ thing_id, database }: Announced, user_id?: string) =>
    !thing_id || privacy.shows_files(store.thing(database, thing_id), user_id);

  function find(file_url: string): [key: string, known?: Announced] {
    const [, key = ''] = /\/storage\/([^/]+)/.exec(file_url) ?? [];
    return [key, announced.get(key)];
  }

  const routes: Routes = {
    'POST /fileupload/getpresignedurls': announce_all,
    'POST /fileupload/geturl': announce_one,
    'POST /fileupload': take_whole,
    'POST /storage': take_form,
    'GET /storage/*': give,
  };
  return {
    routes,
    /** The text of one that the user may read; nothing where it is kept elsewhere. */
    async read(file_url: string, user_id?: string): Promise<string | null> {
      const [key, known] = find(file_url);
      const content = known && may_read(known, user_id) && store.file(key);
      if (content) return text_of_bytes(await new Response(content).bytes());
      if (known) throw new Refusal(404, 'ClientError', 'No such file');
      return null;
    },
    /** Nothing happens to files that are kept elsewhere, or that the user may not read. */
    delete(file_url: string, user_id?: string): void {
      const [key, known] = find(file_url);
      if (!known || !may_read(known, user_id)) return;
      announced.drop(key);
      store.drop_file(key);
    },
  };
}

/** Keeps what an outside service gave the app, for all to see; tells the path of its address. */
export function keep_file(store: Store, name: string, type: string, content: Buffer): string {
  const key = randomUUID();
  const digest = hash('sha256', content);
  const known = { name: last_of(name), size: content.length, type, database: 'live', digest };
  store.together(() => {
    for (let at = 0; at === 0 || at < content.length; at += PART) {
      store.add_to_file(key, content.subarray(at, at + PART));
    }
    known_files(store).put(key, known);
  });
  return `/storage/${key}/${encodeURIComponent(known.name)}`;
}

const known_files = (store: Store) => store.kept<Announced>('file');

/** What isn't understood asks for the whole file, and so do several parts at once. */
function part_asked({ headers }: Request, size: number): { from: number; to: number } | undefined {
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(headers.get('range') ?? '') ?? [];
  if (!first && !last) return undefined;
  if (!first) return { from: Math.max(0, size - Number(last)), to: size };
  return { from: Number(first), to: last ? Math.min(size, Number(last) + 1) : size };
}

const not_announced = ({ name }: Announced) =>
  bad_request(`This is not the file ${name} that was announced`);

/** Browsers name a type also where they know none. */
const is_of_type = (given = '', type: string): boolean =>
  given === type || (!type && given === 'application/octet-stream');

/** Browsers escape quotation marks and line ends of a name, phones all that is no letter. */
function names_of(file_name = ''): string[] {
  const names = [file_name, file_name.replace(/%(22|0D|0A)/g, decodeURIComponent)];
  try {
    names.push(decodeURIComponent(file_name));
  } catch {
    // A name may have a "%" of its own.
  }
  return names.map(last_of);
}

/** In bytes. */
const PART = 4_000_000;

async function* in_large_parts(content: AsyncIterable<Buffer> | Buffer[]): AsyncGenerator<Buffer> {
  let chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of content) {
    chunks.push(chunk);
    size += chunk.length;
    if (size < PART) continue;
    yield Buffer.concat(chunks);
    chunks = [];
    size = 0;
  }
  yield Buffer.concat(chunks);
}

/** "../x" names a place elsewhere, and so do "." and ".." themselves. */
function last_of(name: string): string {
  const last = name.split(/[\\/]/).at(-1) ?? '';
  return ['', '.', '..'].includes(last) ? 'file' : last;
}
