import { requireNativeModule } from 'expo';
import { Directory, type File, Paths } from 'expo-file-system';
import { limit_silence } from '@/lib/silence';
// The package names them to nobody else.
import type device_files from '../../node_modules/expo-file-system/build/ExpoFileSystem';

let found: typeof device_files | undefined;
/**
 * What the classes of the package stand on. They read each path as an address, with a parser that is
 * written in JavaScript: too slow for the files that the first view waits for.
 */
const device = () => (found ??= requireNativeModule<typeof device_files>('FileSystem'));

const file = (uri: string) => new (device().FileSystemFile)(uri) as File;

const inside = (directory: string, path: string) =>
  `${directory.replace(/\/$/, '')}/${path.split('/').map(encodeURIComponent).join('/')}`;

/**
 * The files of the app's private document directory, named by their path in it ("fonts/Inter.ttf").
 * A file appears whole or not at all: it is made elsewhere and moved to its place.
 */
const at = (path: string) => file(inside(device().documentDirectory, path));

let made = 0;
const elsewhere = () => file(inside(device().cacheDirectory, `${Date.now()}-${made++}`));

export const exists = async (path: string): Promise<boolean> => at(path).exists;

/** Rejects when there is no such file. */
export const read = (path: string): Promise<string> => at(path).text();

/** What can't be finished leaves nothing: on a full device each attempt would take the room of another. */
async function make(path: string, fill: (file: File) => Promise<void>): Promise<void> {
  const file = elsewhere();
  try {
    await fill(file);
    await file.move(at(path), { overwrite: true });
  } catch (failure) {
    if (file.exists) file.delete();
    throw failure;
  }
}

export const write = (path: string, text: string): Promise<void> =>
  make(path, async (file) => {
    file.create();
    await file.write(text);
  });

/** Rejects, and leaves the file as it was, unless the server answers with success. */
export const download = (address: string, path: string): Promise<void> =>
  make(path, (file) => download_into(file, address));

async function download_into(file: File, address: string): Promise<void> {
  const { signal, renew, end } = limit_silence();
  const progress = device().addListener('downloadProgress', ({ uuid }) => {
    if (uuid === file.uri) renew();
  });
  signal.addEventListener('abort', () => device().cancelDownloadAsync(file.uri));
  try {
    await device().downloadFileAsync(address, file, {}, file.uri);
  } finally {
    end();
    progress.remove();
  }
}

export async function remove(path: string): Promise<void> {
  const file = at(path);
  if (file.exists) file.delete();
}

export async function make_directory(path: string): Promise<void> {
  const directory = new (device().FileSystemDirectory)(inside(device().documentDirectory, path));
  directory.create({ intermediates: true, idempotent: true });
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
  const { exists, size } = file(uri);
  if (!exists) throw new Error(`There is no file at ${uri}`);
  return size;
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
