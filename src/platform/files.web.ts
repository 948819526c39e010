/*
 * Keeps texts and downloads as replies in one cache of the browser, each under a path that `key`
 * makes from the file's name. Reading goes through `open`, which rejects where nothing is stored,
 * while writing and downloading replace the entry under the same key. The address of a stored file
 * is an object URL, and `size` and `append` fetch such an address to get at its bytes.
 */
import { fetch_whole } from '@/lib/silence';
import type { LocalFile } from './files';

/** The browser's store of replies keeps the files: it survives a reload and holds any content. */
const store = () => caches.open('document-directory');
/**
 * Each part is encoded by itself, so the slashes stay: "fonts/My Font.ttf" becomes
 * "/fonts/My%20Font.ttf". `list` undoes this.
 */
const key = (path: string) => `/${path.split('/').map(encodeURIComponent).join('/')}`;

async function open(path: string): Promise<Response> {
  const file = await (await store()).match(key(path));
  if (!file) throw new Error(`There is no file ${path}`);
  return file;
}

export const exists = async (path: string): Promise<boolean> =>
  !!(await (await store()).match(key(path)));

export const read = async (path: string): Promise<string> => (await open(path)).text();

export const write = async (path: string, text: string): Promise<void> =>
  (await store()).put(key(path), new Response(text));

export async function download(address: string, path: string): Promise<void> {
  const { response, parts } = await fetch_whole(address);
  // Checked before the store is touched, so an answer without success leaves the earlier file as
  // it was.
  if (!response.ok) throw new Error(`${address} answered with status ${response.status}`);
  const type = response.headers.get('content-type') ?? '';
  await (await store()).put(key(path), new Response(new Blob(parts, { type })));
}

export async function remove(path: string): Promise<void> {
  await (await store()).delete(key(path));
}

/**
 * A directory exists only as the start of keys, so there is nothing to make.
 */
export async function make_directory(): Promise<void> {}

export async function list(directory: string): Promise<string[]> {
  // The slash leaves an empty last part: "fonts" becomes "/fonts/", which doesn't match
  // "/fonts_old/a.ttf".
  const start = key(`${directory}/`);
  return (await (await store()).keys())
    .map((request) => new URL(request.url).pathname)
    .filter((path) => path.startsWith(start))
    .map((path) => decodeURIComponent(path.slice(start.length)));
}

/**
 * Each call makes a new object URL, which holds its content until it is revoked or the page goes.
 */
export const address_of = async (path: string): Promise<string> =>
  URL.createObjectURL(await (await open(path)).blob());

const blob_at = async (uri: string): Promise<Blob> => (await fetch(uri)).blob();

export const size = async (uri: string): Promise<number> => (await blob_at(uri)).size;

export async function append(form: FormData, field: string, file: LocalFile): Promise<void> {
  // A browser's form takes content, not an address. The outer blob gives it the type that the
  // caller names.
  form.append(field, new Blob([await blob_at(file.uri)], { type: file.type }), file.name);
}
