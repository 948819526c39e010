import { readFile } from 'node:fs/promises';
import { extname, join, normalize } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';
import { get_or_make } from '../../../src/u/shared/get_or_make.ts';

const dist = join(import.meta.dirname, '../../../dist');

const types: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
};
const are_packed_already = new Set(['.png', '.woff2']);

type Pack = (content: Buffer, file: string) => Promise<Buffer<ArrayBuffer>>;

/**
 * What browsers may ask for, the smallest first. The best that Brotli can do takes it seconds, so the
 * build of the web pages leaves it beside their files.
 */
const packers: Record<string, Pack> = {
  br: (content, file) =>
    readFile(join(dist, `${file}.br`)).catch(() =>
      promisify(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 9 } }),
    ),
  gzip: (content) => promisify(gzip)(content),
};

/** The builds name these files by their content: a newer one has another address. */
const never_changes = /^\/(web\/assets|assets|_expo\/static)\//;

/** Packed once, for all who ask. Other files may be built anew while the server runs. */
const packed = new Map<string, Promise<Buffer<ArrayBuffer>>>();

/** Of a file that was built; nothing when there is none. */
export const built_text = (file: string): Promise<string | undefined> =>
  readFile(join(dist, file), 'utf8').catch(() => undefined);

/** By the name of the script and the text. */
const known_to_hold = new Map<string, Promise<boolean>>();

/** Whether a script that the document loads holds the text. The builds name scripts by their content, too. */
export async function is_in_scripts(document: string, text: string): Promise<boolean> {
  const scripts = Array.from(document.matchAll(/<script[^>]* src="([^"]+)"/g), ([, file]) => file);
  const answers = scripts.map((file = '') =>
    get_or_make(known_to_hold, `${file} ${text}`, async () =>
      Boolean((await built_text(file))?.includes(text)),
    ),
  );
  return (await Promise.all(answers)).includes(true);
}

const taken_forms = (request: Request): string[] =>
  request.headers.get('accept-encoding')?.split(/[\s,;]+/) ?? [];

/** In a small form, too: a document that is written for each request. */
export async function packed_document(
  text: string,
  request: Request,
  { status, headers: given }: { status: number; headers: Headers },
): Promise<Response> {
  const headers = new Headers(given);
  headers.set('vary', 'accept-encoding');
  if (!taken_forms(request).includes('gzip')) return new Response(text, { status, headers });
  headers.set('content-encoding', 'gzip');
  return new Response(await promisify(gzip)(text), { status, headers });
}

/** A file that was built, in the smallest form that the request takes; nothing when there is none. */
export async function built_file(path: string, request: Request): Promise<Response | undefined> {
  try {
    const file = normalize(decodeURIComponent(path));
    const ending = extname(file);
    const content = await readFile(join(dist, file));
    const headers = new Headers({ 'content-type': types[ending] ?? 'application/octet-stream' });
    if (!never_changes.test(file)) {
      headers.set('cache-control', 'no-cache');
      return new Response(content, { headers });
    }
    headers.set('cache-control', 'public, max-age=31536000, immutable');
    headers.set('vary', 'accept-encoding');
    const taken = taken_forms(request);
    const form = Object.keys(packers).find((name) => taken.includes(name));
    const pack = form && !are_packed_already.has(ending) && packers[form];
    if (!pack) return new Response(content, { headers });
    const key = `${form} ${file}`;
    const result = packed.get(key) ?? pack(content, file);
    packed.set(key, result);
    headers.set('content-encoding', form);
    return new Response(await result, { headers });
  } catch {
    return undefined;
  }
}
