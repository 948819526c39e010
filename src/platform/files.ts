import { Directory, File, Paths } from 'expo-file-system';
import { limit_silence } from '@/lib/silence';

/**
 * The files of the app's private document directory, named by their path in it ("fonts/Inter.ttf").
 * A file appears whole or not at all: it is made elsewhere and moved to its place.
 */
const at = (path: string) => new File(Paths.document, path);

let made = 0;
const elsewhere = () => new File(Paths.cache, `${Date.now()}-${made++}`);

export const exists = async (path: string): Promise<boolean> => at(path).exists;

/** Rejects when there is no such file. */
export const read = (path: string): Promise<string> => at(path).text();

export async function write(path: string, text: string): Promise<void> {
  const file = elsewhere();
  file.create();
  await file.write(text);
  await file.move(at(path), { overwrite: true });
}

/** Rejects, and leaves the file as it was, unless the server answers with success. */
export async function download(address: string, path: string): Promise<void> {
  const file = elsewhere();
  const { signal, renew, end } = limit_silence();
  await File.downloadFileAsync(address, file, { signal, onProgress: renew }).finally(end);
  await file.move(at(path), { overwrite: true });
}

export async function remove(path: string): Promise<void> {
  const file = at(path);
  if (file.exists) file.delete();
}

export async function make_directory(path: string): Promise<void> {
  new Directory(Paths.document, path).create({ intermediates: true, idempotent: true });
}

/** The names of the files in a directory: none when there is no such directory. */
export async function list(directory: string): Promise<string[]> {
  const folder = new Directory(Paths.document, directory);
  return folder.exists ? folder.list().map((entry) => entry.name) : [];
}

/** An address under which other libraries can open the file. */
export const address_of = async (path: string): Promise<string> => at(path).uri;

/** The size in bytes of any local file, given by its address. */
export async function size(uri: string): Promise<number> {
  const file = new File(uri);
  if (!file.exists) throw new Error(`There is no file at ${uri}`);
  return file.size;
}

export interface LocalFile {
  uri: string;
  name: string;
  type: string;
}

/** Adds a local file to a form that an HTTP request object sends. */
export async function append(form: FormData, field: string, file: LocalFile): Promise<void> {
  // The phone's request object reads the file itself while it sends the form.
  form.append(field, file as unknown as Blob);
}
