import { randomUUID } from 'node:crypto';
import type { Routes } from './server.ts';

/** What an upload address was handed out for. */
interface Grant {
  name: string;
  size: number;
  type: string;
  file?: File;
}

/** The app's file storage: it takes what it handed out an address for, and nothing else. */
export function file_routes(): Routes {
  const grants = new Map<string, Grant>();

  return {
    'POST /fileupload/getpresignedurls': async (request) => {
      const { file_names, file_sizes, content_types, token } = (await request.json()) as Record<
        'file_names' | 'content_types',
        string[]
      > & { file_sizes: number[]; token?: string };
      if (!token) return refuse(403, 'An upload needs a token');
      const { origin } = new URL(request.url);
      return Response.json(
        file_names.map((name, index) => {
          const key = randomUUID();
          const type = content_types[index] ?? '';
          grants.set(key, { name, size: file_sizes[index] ?? 0, type });
          return {
            url: `${origin}/storage`,
            fields: { key, 'Content-Type': type, success_action_status: '204' },
            file_url: `${origin}/storage/${key}`,
          };
        }),
      );
    },

    // Fields that come after the file are ignored, as storage services do.
    'POST /storage': async (request) => {
      const entries = [...((await request.formData()) as unknown as Iterable<[string, unknown]>)];
      const end = entries.findIndex(([name]) => name === 'file');
      const fields = new Map(entries.slice(0, end));
      const file = entries[end]?.[1];
      const grant = grants.get(String(fields.get('key')));
      if (!grant || !(file instanceof File)) return refuse(403, 'No such upload was granted');
      if (file.size !== grant.size || file.name !== grant.name || file.type !== grant.type) {
        return refuse(400, `${file.name} is not the file that was announced`);
      }
      grant.file = file;
      return new Response(null, { status: 204 });
    },

    'GET /storage/*': (_request, key) => {
      const file = grants.get(key)?.file;
      if (!file) return refuse(404, 'No such file');
      const name = encodeURIComponent(file.name);
      return new Response(file, {
        headers: { 'content-disposition': `inline; filename*=UTF-8''${name}` },
      });
    },
  };
}

function refuse(status: number, message: string): Response {
  return Response.json({ message }, { status });
}
