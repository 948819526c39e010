import type { ElementInstance } from '@/core/element_instance';
import { upload_file as upload_directly } from '@/core/presigned_uploader';
import type { GetAdditionalData } from '@/core/uploads';
import { upload_file as upload_as_text } from '@/core/widgets';
import type { AuthorValue } from '@/lang/contracts/values';
import { UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { get_original } from './public_values';

interface Common {
  /** Never throws. */
  callback(error: unknown, address?: string | null): void;
  /** A thing, as plugin code has it: who may see that may see the file. */
  attach_to?: AuthorValue;
}
interface FileUpload extends Common {
  instance: ElementInstance;
  file: File;
  progress?(fraction: number): void;
}
interface ContentUpload extends Common {
  file_name: string;
  contents: string;
}
export type Upload = FileUpload | ContentUpload;

interface Queue {
  waiting: Upload[];
  is_busy: boolean;
}

/** By the plugin's name: its uploads go one after another. */
const queues = new Map<string, Queue>();
/** Of what has been uploaded, so that it isn't sent again. */
const addresses = new Map<string, string>();

/** So many may wait before the queue makes pauses, which grow with it. */
const CROWD = 50;
const PAUSE_FOR_EACH_MS = 10;

export function add_upload(plugin_name: string, upload: Upload): void {
  const known = address_of(plugin_name, upload);
  if (known) {
    upload.callback(null, known);
    return;
  }
  const queue = get_or_make(queues, plugin_name, () => ({ waiting: [], is_busy: false }));
  queue.waiting.push(upload);
  go_on(plugin_name, queue);
}

/** The same for equal uploads. A file that doesn't tell its time may have changed meanwhile. */
function key_of(plugin_name: string, upload: Upload): string | undefined {
  const attached = get_original(upload.attach_to)?._id?.() ?? null;
  if (!('file' in upload)) {
    return JSON.stringify([plugin_name, 'contents', upload.file_name, upload.contents, attached]);
  }
  const { name, size, lastModified } = upload.file;
  return lastModified
    ? JSON.stringify([plugin_name, 'file', name, size, lastModified, attached])
    : undefined;
}

const address_of = (plugin_name: string, upload: Upload): string | undefined =>
  addresses.get(key_of(plugin_name, upload) ?? '');

function go_on(plugin_name: string, queue: Queue): void {
  const [upload] = queue.waiting;
  if (queue.is_busy || !upload) return;
  queue.is_busy = true;
  const finish = (error: unknown, address?: string | null) => {
    const key = key_of(plugin_name, upload);
    if (key && address) addresses.set(key, address);
    // What it adds waits behind those that are here.
    upload.callback(error, address);
    queue.waiting.shift();
    const rest = () => {
      queue.is_busy = false;
      go_on(plugin_name, queue);
    };
    const { length } = queue.waiting;
    if (length < CROWD) rest();
    else setTimeout(rest, length * PAUSE_FOR_EACH_MS);
  };
  const known = address_of(plugin_name, upload);
  if (known) finish(null, known);
  else send(upload, finish);
}

function send(upload: Upload, finish: Common['callback']): void {
  const succeed = (address: AuthorValue) => finish(null, address);
  const who_may_see = security_of(upload.attach_to);
  if ('file' in upload) {
    const { file, instance, progress } = upload;
    upload_directly(file, instance, who_may_see, succeed, null, finish, progress);
  } else {
    const { file_name, contents } = upload;
    const file = { contents, name: file_name };
    const sent = upload_as_text(file, null, who_may_see, succeed, null, finish, null, file_name);
    sent.catch(finish);
  }
}

const security_of =
  (attach_to: AuthorValue): GetAdditionalData =>
  (callback) => {
    if (!attach_to) return callback(null, {});
    const id = get_original(attach_to)?._id?.();
    if (id) callback(null, { attach_to: id });
    else callback(new UnexpectedError('Trying to attach an upload to a non Kestro thing'));
  };
