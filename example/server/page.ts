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

/** What a browser shows as a phone: the reading list, also by a link for a new password, and the element types. */
const is_phone = (pathname: string) => /^\/(reset_pw|elements(\/\w*)?)?$/.test(pathname);

/** An app's web pages have a host of their own, as on the platform. */
const has_web_pages = (host: string) => host.endsWith('.apps.localhost');

/** What stands in for the editor has one, too. */
const is_editor = (host: string) => host.startsWith('editor.');

/**
 * What the browser gets for an address that no route answers: a file that was built, else the document
 * that shows the app. Nothing when there is none.
 */
export async function page(hostname: string, pathname: string): Promise<Response | undefined> {
  if (!has_web_pages(hostname)) return file_of(is_phone(pathname) ? '/index.html' : pathname);
  return (
    (await file_of(pathname)) ??
    file_of(is_editor(hostname) ? '/web/editor.html' : '/web/index.html')
  );
}

async function file_of(pathname: string): Promise<Response | undefined> {
  try {
    const file = normalize(decodeURIComponent(pathname));
    const type = types[extname(file)] ?? 'application/octet-stream';
    return new Response(await readFile(join(dist, file)), { headers: { 'content-type': type } });
  } catch {
    return undefined;
  }
}
