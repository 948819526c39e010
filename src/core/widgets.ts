/*
 * Uploads files as Base64 text inside a JSON request, and makes the keys and addresses of stored
 * files. A choice in an input passes the size check, then `upload_file` reads it, has it made
 * smaller if asked, gets the additional data and posts it all. The outcome comes back through
 * callbacks; the promise of `upload_file` ends without waiting for the server. The uploader of an
 * input lets only the newest choice report.
 */
import client_config from '@/client_config';
import { MAX_FILE_COMPOSER_SIZE } from '@/constants/experiments';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { limit_silence } from '@/lib/silence';
import { ajax } from '@/mobile/ajax';
import { alert } from '@/platform/alert';
import { get_file_cdn_url } from '@/shared/file_cdn';
import { human_friendly } from '@/shared/human_friendly';
import { ensure_kestro_error, UserError } from '@/u/shared/errors';
import { UUID } from '@/u/shared/ids';
import { encode_uri_component } from '@/u/shared/uri';
import downscale_image from './image_downscale';
import { show_progress_line } from './status_bar';
import {
  error_of_upload,
  exceeds,
  type GetAdditionalData,
  of_edited_app,
  type SecurityData,
  type SizeLimit,
} from './uploads';
import { Widget } from './widget';

export { Widget };

/** A chosen file, or the Base64 text of one. */
export type FileRecord = File | { contents: string; name?: string };

/**
 * Answers at once, without an error, so the upload goes on in the same turn.
 */
export const NO_DATA: GetAdditionalData = (callback) => callback(null, {});

/** The file travels as text within the request, so this suits small ones. */
export async function upload_file(
  file: FileRecord,
  _text?: string | null,
  get_additional_data: GetAdditionalData | null = NO_DATA,
  cb_success?: ((address: AuthorValue) => void) | null,
  cb_start?: (() => void) | null,
  cb_fail?: ((error?: unknown) => void) | null,
  limit_size?: boolean | null,
  name?: string | null,
): Promise<void> {
  // Stays empty for a record that brings its own Base64 text.
  let data_url = '';
  if (!('contents' in file)) {
    try {
      data_url = await read_data_url(file);
    } catch (error) {
      // Nothing has started yet, so `cb_fail` may come without a `cb_start` before it.
      cb_fail?.(ensure_kestro_error(error));
      return;
    }
  }
  cb_start?.();
  // From here on each way out has to call `end_progress`, or the line at the top keeps waiting.
  const end_progress = show_progress_line('image uploader');
  const fail = (error?: unknown) => {
    end_progress();
    cb_fail?.(error);
  };
  // "Photo.JPG" gives "jpg"; a name without a dot gives the whole name in lower case.
  const extension = (name || file.name || '').split('.').at(-1)?.toLowerCase() ?? '';
  // A data URL holds its Base64 text after the comma: "data:text/css;base64,aGVsbG8=" gives
  // "aGVsbG8=".
  let contents = 'contents' in file ? file.contents : (data_url.split(',')[1] ?? '');
  if (limit_size && extension !== 'svg') {
    const image_url = data_url || `data:image/${extension};base64,${contents}`;
    // An object and not a bare string, because the smaller picture is handed back by replacing its
    // `contents`.
    const picture = { contents };
    const is_smaller = await new Promise<boolean>((resolve) => {
      downscale_image({
        file: picture,
        image_url,
        extension,
        success_callback: () => resolve(true),
        fail_callback: () => resolve(false),
      });
    });
    // Here `cb_fail` gets no error, so callers must cope with undefined.
    if (!is_smaller) return fail();
    contents = picture.contents;
  }
  // The default of the parameter covers only undefined; callers may also pass null.
  (get_additional_data ?? NO_DATA)((error, security) => {
    if (error) {
      alert(human_friendly(error));
      end_progress();
      // The alert has already told the user, so a refusal ends as a success without an address and
      // not through `cb_fail`.
      cb_success?.(null);
      return;
    }
    // Later parts win: the security data can replace neither the file's own fields nor its
    // contents.
    const body: SecurityData = { ...of_edited_app(security), ...fields_of(file), contents };
    // The file's own name goes first and the argument only fills a gap: { contents } with "b.txt"
    // is sent as "b.txt", while a File keeps its name.
    post({ ...body, name: body.name || name }, (failure, address) => {
      if (failure) return fail(failure);
      end_progress();
      cb_success?.(address);
    });
  });
}

const read_data_url = (file: File) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });

/** A file's own are not enumerable. */
const fields_of = (file: FileRecord): SecurityData =>
  'contents' in file
    ? { name: file.name }
    : { name: file.name, size: file.size, type: file.type, lastModified: file.lastModified };

function post(body: SecurityData, callback: (error: unknown, address?: AuthorValue) => void): void {
  const url = `${or_throw().location.get_server_base()}fileupload`;
  // Made before the request, whose progress handler renews it, and tied to the request once that
  // exists.
  const silence = limit_silence();
  const request = ajax(url, {
    type: 'POST',
    contentType: 'application/json',
    dataType: 'json',
    data: JSON.stringify(body),
    xhrFields: { onprogress: silence.renew },
  });
  silence.follow(request);
  request
    .done((address) => callback(null, address))
    .fail(() => callback(error_of_upload(request, url, TOO_LARGE)));
}

/**
 * Has to match the server's wording. Otherwise a file that is too large ends in a general error
 * and not in FILE_TOO_LARGE.
 */
const TOO_LARGE = 'Error parsing request body: request entity too large';

/** The key under which the storage keeps a file. */
export function get_uploaded_file_id(file_name: string, id: string = UUID()): string {
  const { is_dedicated, environment_name } = client_config;
  // "../x" names a place elsewhere.
  const last = file_name.split(/[\\/]/).at(-1) ?? '';
  // Matches an empty name, "." and "..", so "x/" and "x/.." both end in "file".
  const name = /^\.{0,2}$/.test(last) ? 'file' : last;
  return `${is_dedicated ? `${environment_name}/` : ''}f${id}/${name}`;
}

interface StoredFile {
  /**
   * Not encoded yet, as `get_uploaded_file_id` gives it.
   */
  key: string;
  /**
   * Without it the address begins with "//" and takes the protocol of the page.
   */
  with_protocol?: boolean;
  appname?: string;
}

export function get_uploaded_file_endpoint({ key, with_protocol, appname }: StoredFile): string {
  // Each part is encoded by itself, so the slashes still separate: "f1/a?b.png" becomes
  // "f1/a%3Fb.png".
  const path = key.split('/').map(encode_uri_component).join('/');
  return `${with_protocol ? 'https:' : ''}//${get_file_cdn_url(appname)}${path}`;
}

interface ImageUpload {
  input: HTMLInputElement;
  text?: string;
  get_additional_data?: GetAdditionalData;
  cb_success?: (address: AuthorValue) => void;
  cb_start?: () => void;
  cb_fail?: (error?: unknown) => void;
  limit_size?: boolean;
  /**
   * Zero, null and undefined all mean that there is no limit.
   */
  max_file_size_fn?: SizeLimit;
}

/** Uploads what is chosen in the input. Of files chosen one after another only the last counts. */
export function MakeImageUploader({ input, max_file_size_fn, ...upload }: ImageUpload): void {
  const { text = "We're uploading your image...", get_additional_data, limit_size } = upload;
  // The number of the newest choice. An upload whose own number is lower has been overtaken.
  let choice = 0;

  async function take(file: File): Promise<void> {
    const mine = ++choice;
    // Compares when the callback is called, not when it is wrapped. An overtaken upload still runs
    // to its end, but nobody hears of it.
    const if_last =
      <Given extends unknown[]>(callback?: (...given: Given) => void) =>
      (...given: Given) => {
        if (mine === choice) callback?.(...given);
      };
    const cb_fail = if_last(upload.cb_fail);
    if (await exceeds(file, max_file_size_fn)) return cb_fail(new UserError('FILE_TOO_LARGE'));
    // The size check may take a while; a file overtaken meanwhile is not sent at all.
    if (mine !== choice) return;
    const [cb_success, cb_start] = [if_last(upload.cb_success), if_last(upload.cb_start)];
    await upload_file(file, text, get_additional_data, cb_success, cb_start, cb_fail, limit_size);
  }

  input.addEventListener('change', () => {
    const file = input.files?.[0];
    // An emptied input starts nothing and leaves `choice` alone, so an upload under way still
    // reports.
    if (file) void take(file);
  });
}

export class ImageUploader extends Widget {
  readonly file_cb: (address: AuthorValue) => void;
  /**
   * Narrows the type of the base class to an input; the constructor sets it after `super()`.
   */
  override canvas: HTMLInputElement;

  constructor(file_cb: (address: AuthorValue) => void) {
    super();
    this.file_cb = file_cb;
    this.canvas = document.createElement('input');
    this.canvas.type = 'file';
    MakeImageUploader({
      input: this.canvas,
      cb_success: file_cb,
      max_file_size_fn: () => MAX_FILE_COMPOSER_SIZE,
    });
  }

  get get_class(): string {
    return 'image-uploader';
  }
}
