import { randomUUID } from 'node:crypto';
import type { Accounts } from './accounts.ts';
import { body_of, list, number, optional, record, text } from './body.ts';
import type { Privacy } from './privacy.ts';
import { Refusal } from './refusal.ts';
import type { Routes } from './server.ts';
import type { Sessions } from './sessions.ts';
import type { Store } from './store.ts';
import { Visit } from './visit.ts';

/** A file that an address was handed out for. */
interface Announced {
  name: string;
  size: number;
  type: string;
  /** Of a private file: the thing that it belongs to, whose readers see it too. */
  thing_id?: string;
  database: string;
}

interface World {
  store: Store;
  privacy: Privacy;
  sessions: Sessions;
  accounts: Accounts;
}

const announcement = record({
  file_names: list(text),
  file_sizes: list(number),
  content_types: list(text),
  token: optional(text),
  attach_to_id: optional(text),
});
const single = { name: optional(text), attach_to: optional(text) };
const wanted_file = record({ ...single, size: optional(number), content_type: optional(text) });
const whole_file = record({ ...single, contents: optional(text), type: optional(text) });

export type Files = ReturnType<typeof files>;

/** The app's file storage: it takes what it handed out an address for, and nothing else. */
export function files({ store, privacy, sessions, accounts }: World) {
  const announced = store.kept<Announced>('file');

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

  const routes: Routes = {
    'POST /fileupload/getpresignedurls': async (request) => {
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
            ...{ name, size: file_sizes[at] ?? 0, type: content_types[at] ?? '' },
            thing_id: attach_to_id,
          }),
        ),
      );
    },

    'POST /fileupload/geturl': async (request) => {
      const wanted = await body_of(request, wanted_file);
      const { name = '', size = 0, content_type = '', attach_to } = wanted;
      return Response.json(
        announce(request, { name, size, type: content_type, thing_id: attach_to }),
      );
    },

    /** The older way: the whole file in one JSON body. */
    'POST /fileupload': async (request) => {
      const wanted = await body_of(request, whole_file);
      const { name = '', contents = '', attach_to, type = '' } = wanted;
      const data = Buffer.from(contents, 'base64');
      const file = announce(request, { name, size: data.length, type, thing_id: attach_to });
      store.put_file(file.fields.key, data);
      return Response.json(file.file_url);
    },

    // Fields that come after the file are ignored, as storage services do.
    'POST /storage': async (request) => {
      const form = await request.formData().catch(() => {
        throw new Refusal(400, 'ClientError', 'The body is no form');
      });
      const entries = [...(form as unknown as Iterable<[string, unknown]>)];
      const end = entries.findIndex(([name]) => name === 'file');
      const key = String(new Map(entries.slice(0, end)).get('key'));
      const file = entries[end]?.[1];
      const known = announced.get(key);
      if (!known || !(file instanceof File)) {
        throw new Refusal(403, 'ClientError', 'No such upload was granted');
      }
      const { size, name, type } = known;
      // Browsers name a type also where they know none.
      const is_of_type = file.type === type || (!type && file.type === 'application/octet-stream');
      if (file.size !== size || last_of(file.name) !== name || !is_of_type) {
        throw new Refusal(400, 'ClientError', `${file.name} is not the file that was announced`);
      }
      const data = Buffer.from(await file.arrayBuffer());
      // The key stands in the file's address. Who sends it again has not heard the first answer.
      const stored = store.file(key);
      if (stored && !data.equals(stored)) {
        throw new Refusal(403, 'ClientError', 'This upload is done');
      }
      store.put_file(key, data);
      return new Response(null, { status: 204 });
    },

    'GET /storage/*': (request, path) => {
      const key = path.split('/')[0] ?? '';
      const known = announced.get(key);
      const data = known && store.file(key);
      if (!data || !may_read(known, sessions.user(request))) {
        throw new Refusal(404, 'ClientError', 'No such file');
      }
      return new Response(data, {
        headers: {
          'content-type': known.type || 'application/octet-stream',
          'content-disposition': `inline; filename*=UTF-8''${encodeURIComponent(known.name)}`,
          // A page that somebody has uploaded runs no scripts as the app.
          'content-security-policy': 'sandbox',
          'x-content-type-options': 'nosniff',
        },
      });
    },
  };

  const may_read = ({ thing_id, database }: Announced, user_id?: string) =>
    !thing_id || privacy.shows_files(store.thing(database, thing_id), user_id);

  return {
    routes,
    /** Nothing happens to files that are kept elsewhere, or that the user may not read. */
    delete(file_url: string, user_id?: string): void {
      const [, key = ''] = /\/storage\/([^/]+)/.exec(file_url) ?? [];
      const known = announced.get(key);
      if (!known || !may_read(known, user_id)) return;
      announced.drop(key);
      store.put_file(key, null);
    },
  };
}

/** "../x" names a place elsewhere, and so do "." and ".." themselves. */
function last_of(name: string): string {
  const last = name.split(/[\\/]/).at(-1) ?? '';
  return ['', '.', '..'].includes(last) ? 'file' : last;
}
