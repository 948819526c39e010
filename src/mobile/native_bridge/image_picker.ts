import { or_throw } from '@/lib';
import { limit_silence } from '@/lib/silence';
import { human_friendly } from '@/logger';
import { type AjaxRequest, ajax } from '@/mobile/ajax';
import { error_json } from '@/mobile/error_json';
import { getLocalUri } from '@/mobile/ota/assets';
import { doubled, FIRST_DELAY } from '@/mobile/services/retry_delay';
import { alert } from '@/platform/alert';
import * as files from '@/platform/files';
import * as pictures from '@/platform/pictures';
import { UnexpectedError } from '@/u/shared/errors';
import { UUID } from '@/u/shared/ids';

export interface PickerOptions {
  appname: string;
  appVersion: string;
  allowMultiple?: boolean;
  /** The thing that the stored pictures belong to, when they are private. */
  attachToId?: string | null;
  /** Camera only: adds the pictures to the phone's own library as well. */
  saveToLib?: boolean;
  /** The server's leave to upload. */
  token: string;
}

type Picked = Awaited<ReturnType<typeof pictures.launchCameraAsync>>;
type Asset = NonNullable<Picked['assets']>[number];

interface Picture extends files.LocalFile {
  size: number;
}

/** Where one picture goes: a form with these fields, then the file. */
interface UploadForm {
  url: string;
  fields: Record<string, string>;
  file_url: string;
}

/** Gives the addresses of the stored pictures, or null when the user refused or changed their mind. */
export async function launchCamera(options: PickerOptions): Promise<string[] | null> {
  const { status } = await pictures.requestCameraPermissionsAsync();
  if (status !== 'granted') return explain_refusal('CAMERA');
  if (options.saveToLib && !(await may_use_library())) return explain_refusal('PHOTO_LIB');
  const taken = await pictures.launchCameraAsync({
    allowsMultipleSelection: !!options.allowMultiple,
  });
  if (options.saveToLib) {
    for (const { uri } of taken.assets ?? []) await pictures.saveToLibraryAsync(uri);
  }
  return upload(taken, options);
}

export async function launchImageLibrary(options: PickerOptions): Promise<string[] | null> {
  if (!(await may_use_library())) return explain_refusal('PHOTO_LIB');
  const picked = await pictures.launchImageLibraryAsync({
    allowsMultipleSelection: !!options.allowMultiple,
  });
  return upload(picked, options);
}

const may_use_library = async () =>
  (await pictures.requestMediaLibraryPermissionsAsync()).status === 'granted';

function explain_refusal(subject: 'CAMERA' | 'PHOTO_LIB'): null {
  const text = (part: string) => or_throw().get_text('MOBILE', `${subject}_${part}`);
  alert(text('HEADER'), text('BODY'), [{ text: text('ACK') }]);
  return null;
}

async function upload(picked: Picked, options: PickerOptions): Promise<string[] | null> {
  if (picked.canceled) return null;
  const to_store = await Promise.all(picked.assets.map(to_picture));
  const forms: UploadForm[] | null = await or_throw().location.post(
    'server://fileupload/getpresignedurls',
    {
      appname: options.appname,
      app_version: options.appVersion,
      attach_to_id: options.attachToId,
      file_names: to_store.map(({ name }) => name),
      file_sizes: to_store.map(({ size }) => size),
      content_types: to_store.map(({ type }) => type),
      token: options.token,
    },
  );
  if (forms?.length !== to_store.length) {
    throw new UnexpectedError('Failed to get presigned urls from S3');
  }
  try {
    return await Promise.all(
      to_store.map((picture, index) => post(picture, forms[index] as UploadForm)),
    );
  } catch (error) {
    const display = human_friendly(error);
    throw new UnexpectedError('Error uploading image to S3', { err: error_json(error), display });
  }
}

async function to_picture({ uri, fileName, fileSize, mimeType }: Asset): Promise<Picture> {
  return {
    uri: getLocalUri(uri),
    name: fileName || `${Date.now()}.${mimeType?.split('/')[1] ?? 'jpg'}`,
    type: mimeType || 'image/jpeg',
    size: fileSize || (await size_of(uri)),
  };
}

/** Not every library tells the size, and the storage takes no file without one. */
async function size_of(uri: string): Promise<number> {
  const size = await files.size(uri);
  if (!size) throw new UnexpectedError('A picture is empty or unreadable', { uri });
  return size;
}

/** By the pauses between them, that takes a minute or more with a connection. */
const MOST_ATTEMPTS = 8;

/**
 * Nobody can take yesterday's picture again, so it outlasts a connection that breaks off, as each does
 * when the phone is put away. The storage keeps it once: each attempt has the same address.
 */
async function post(picture: Picture, form: UploadForm): Promise<string> {
  const { location, user } = or_throw();
  for (let attempt = 1, delay = FIRST_DELAY; ; attempt++, delay = doubled(delay)) {
    const { status, request } = await send(picture, form);
    if (status === 204) return form.file_url;
    if (status !== 0 || attempt === MOST_ATTEMPTS) {
      throw location.response_to_error(request, {
        uri: form.url,
        method: 'post',
        // The fields are the right to upload, and no business of the log.
        request_data: {},
        fiber_id: UUID(),
      });
    }
    // It finds out whether there is a connection at all.
    user.beat();
    await new Promise((go_on) => setTimeout(go_on, delay));
    await new Promise<void>((go_on) => location.once_online(go_on));
  }
}

/** Status 0 stands for a connection that broke off, or went silent. */
async function send(
  picture: Picture,
  { url, fields }: UploadForm,
): Promise<{ status: number; request: AjaxRequest }> {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) form.append(name, value);
  // The storage ignores whatever follows the file.
  await files.append(form, 'file', picture);

  const silence = limit_silence();
  const request = ajax(url, {
    type: 'POST',
    data: form,
    dataType: 'text',
    xhrFields: { onprogress: silence.renew },
  });
  silence.follow(request);
  return new Promise((resolve) => {
    const tell = (status: number) => resolve({ status, request });
    request.done((_, status) => tell(status)).fail((_, status) => tell(status));
  });
}
