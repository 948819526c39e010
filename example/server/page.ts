import { readFile } from 'node:fs/promises';
import { extname, join, normalize } from 'node:path';

const dist = join(import.meta.dirname, '../../dist');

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

/** The apps of the page: the reading list, also by a link for a new password, and the element types. */
const is_app = (pathname: string) => /^\/(reset_pw|elements(\/\w*)?)?$/.test(pathname);

/** A file of the built page, or nothing when the page has no such file. */
export async function page(pathname: string): Promise<Response | undefined> {
  try {
    const file = normalize(decodeURIComponent(is_app(pathname) ? '/index.html' : pathname));
    const type = types[extname(file)] ?? 'application/octet-stream';
    return new Response(await readFile(join(dist, file)), { headers: { 'content-type': type } });
  } catch {
    return undefined;
  }
}
