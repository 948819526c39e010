/*
 * Uploads a file from the client directly to storage in two steps: the server is asked for an
 * address and form fields, then the file is posted there with them. A file input can be tied to
 * this, so that each chosen file is copied, measured and sent, with a progress line shown
 * meanwhile. Both parts work through callbacks that may come late, so every late step first checks
 * whether its upload was ended or replaced. An upload that was ended reports nothing more.
 */
import { GIBIBYTE } from '@/constants/storage_units';
import type { ElementInstance } from '@/core/element_instance';
import type { Root } from '@/lang/elements/Root';
import { serialize_context } from '@/lang/evaluation/context_serializer';
import { get_basic_datasources } from '@/lang/evaluation/page_state';
import { or_throw } from '@/lib';
import { limit_silence } from '@/lib/silence';
import { warn } from '@/logger';
import { ajax } from '@/mobile/ajax';
import { alert } from '@/platform/alert';
import { human_friendly } from '@/shared/human_friendly';
import { ensure_kestro_error, UserError } from '@/u/shared/errors';
import { show_progress_line } from './status_bar';
import {
  error_of_upload,
  exceeds,
  type GetAdditionalData,
  of_edited_app,
  type SecurityData,
  type SizeLimit,
} from './uploads';
import { NO_DATA } from './widgets';

/** From this runtime version on, an upload starts once the storage was asked for. */
const VERSION_LATE_START = 29;

/** Where the file goes: a form with these fields, then the file. */
interface UploadForm {
  url: string;
  fields: Record<string, string>;
  file_url: string;
}

/**
 * Null means that the process ended without a file being stored, so a caller must not take every
 * call for a finished upload.
 */
type OnSuccess = (file_url: string | null) => void;
type OnFail = (error?: unknown) => void;
type OnProgress = (fraction: number) => void;

/** Sends the file straight to the app's storage. The function that it gives ends that, unreported. */
export function upload_file(
  file: File,
  instance: ElementInstance,
  get_additional_data?: GetAdditionalData | null,
  cb_success?: OnSuccess | null,
  cb_start?: (() => void) | null,
  cb_fail?: OnFail | null,
  cb_progress?: OnProgress | null,
): () => void {
  const lib = or_throw();
  let aborted = false;
  let started = false;
  let sending: XMLHttpRequest | undefined;
  // Reached from several paths, yet cb_start runs once. A failure goes through here too, so that
  // cb_start comes before cb_fail even when nothing was sent.
  const start = () => {
    if (!started) cb_start?.();
    started = true;
  };
  const fail = (error: unknown) => {
    if (aborted) return;
    start();
    cb_fail?.(error);
  };

  function ask_for_address(security: SecurityData | undefined): void {
    const context = {
      element: instance,
      inputs_must_be_valid: false,
      datasources: get_basic_datasources(instance.element.root() as Root),
    };
    serialize_context(context, instance.element).callback((failure, serialized_context) => {
      if (aborted) return;
      if (failure) return fail(failure);
      const wanted = {
        ...of_edited_app(security),
        timezone_string: serialized_context?.timezone_string,
        serialized_context,
        name: file.name,
        size: file.size,
        content_type: file.type,
      };
      lib.location.post<UploadForm | null>('server://fileupload/geturl', wanted, (error, form) => {
        if (aborted) return;
        // An answer with neither error nor form ends the upload with null, and nothing is sent.
        if (error) fail(error);
        else if (form) send(form);
        else cb_success?.(null);
      });
      start();
    });
  }

  function send({ url, fields, file_url }: UploadForm): void {
    const data = new FormData();
    for (const [name, value] of Object.entries(fields)) data.append(name, value);
    // The storage ignores whatever follows the file.
    data.append('file', file, file.name);
    const silence = limit_silence();
    const report = ({ lengthComputable, loaded }: ProgressEvent) => {
      // What is loaded counts the whole form, not just the file: with a file of 1000 bytes in a
      // body of 1400, 700 gives 0.7 and 1400 would give 1.4, hence the limit of 1. An empty file
      // is divided by 1 instead of 0.
      if (lengthComputable && !aborted) cb_progress?.(Math.min(1, loaded / (file.size || 1)));
    };
    const request = ajax(url, {
      type: 'POST',
      data,
      // For web pages, whose `ajax` would turn the form into text.
      processData: false,
      contentType: false,
      dataType: 'text',
      xhrFields: { onprogress: silence.renew },
      xhr() {
        const request = new XMLHttpRequest();
        // Of what goes to another server, a browser tells only who listens from the start.
        request.upload?.addEventListener('progress', report);
        return request;
      },
    });
    sending = request;
    silence.follow(request);
    const end = (status: number) => {
      if (aborted) return;
      // Only 204 counts as stored. Any other status is a failure, even one that the request itself
      // reports through done.
      if (status === 204) cb_success?.(file_url);
      else fail(error_of_upload(request, url, 'EntityTooLarge'));
    };
    request.done((_, status) => end(status)).fail((_, status) => end(status));
  }

  // Version 28 reports the start here, before the additional data is asked for; version 29 does so
  // after the request for the address has gone out, or on an earlier failure.
  if (lib.kestro_version() < VERSION_LATE_START) start();
  (get_additional_data ?? NO_DATA)((error, security) => {
    if (aborted) return;
    if (!error) {
      // Catches what is thrown while the request is being prepared; errors that arrive later come
      // through the callbacks instead.
      try {
        ask_for_address(security);
      } catch (failure) {
        fail(ensure_kestro_error(failure));
      }
      return;
    }
    // Missing additional data is shown to the user here and then ends with null through
    // cb_success, not through cb_fail.
    start();
    alert(human_friendly(error));
    if (!aborted) cb_success?.(null);
  });

  return () => {
    // Set before the request is aborted, so that the status this produces is not reported as a
    // failure. If nothing is being sent yet, the flag alone stops the steps still to come.
    aborted = true;
    sending?.abort();
  };
}

interface Uploader {
  instance: ElementInstance;
  /** A web page's file input. */
  input: HTMLInputElement;
  get_additional_data?: GetAdditionalData;
  cb_success?: OnSuccess;
  cb_start?: () => void;
  cb_fail?: OnFail;
  cb_progress?: OnProgress;
  max_file_size_fn?: SizeLimit;
}

/** Uploads what is chosen in the input; a new choice ends the upload of the one before. */
export function make_presigned_uploader(uploader: Uploader): () => void {
  // These callbacks are fixed now, whereas cb_success and cb_progress are read from the object
  // when they are called, so replacing those two later takes effect.
  const { instance, input, get_additional_data, cb_start, cb_fail, max_file_size_fn } = uploader;
  // The number of the latest choice. With a first file still being read as 1, a second choice
  // makes this 2, and the first finds that its number no longer matches and stops.
  let choice = 0;
  let end_upload: (() => void) | undefined;

  function cancel(): void {
    choice++;
    end_upload?.();
    end_upload = undefined;
  }

  async function take(chosen: File): Promise<void> {
    cancel();
    const mine = choice;
    const { name, type, size } = chosen;
    // Only a warning: the file is still copied into memory and sent.
    if (size > 2 * GIBIBYTE) {
      warn('very large file upload could crash browser from new memory overhead', { size });
    }
    let copy: File;
    try {
      copy = new File([await chosen.arrayBuffer()], name, { type });
    } catch (error) {
      // Neither this failure nor the one for size is preceded by cb_start, as upload_file hasn't
      // been called yet.
      if (mine === choice) cb_fail?.(ensure_kestro_error(error));
      return;
    }
    const is_too_large = await exceeds(copy, max_file_size_fn);
    // One check covers both waits above, for the copy and for the size limit.
    if (mine !== choice) return;
    if (is_too_large) {
      cb_fail?.(new UserError('FILE_TOO_LARGE'));
      return;
    }
    const progress = show_progress_line('image uploader');
    const abort = upload_file(
      copy,
      instance,
      get_additional_data,
      (file_url) => {
        progress();
        uploader.cb_success?.(file_url);
      },
      cb_start,
      (error) => {
        progress();
        cb_fail?.(error);
      },
      (fraction) => {
        progress(fraction);
        uploader.cb_progress?.(fraction);
      },
    );
    // An aborted upload calls neither cb_success nor cb_fail, where the progress line is otherwise
    // ended, so it has to be ended here.
    end_upload = () => {
      abort();
      progress();
    };
  }

  input.addEventListener('change', () => {
    const chosen = input.files?.[0];
    // Clearing the input leaves a running upload alone.
    if (chosen) void take(chosen);
  });
  // Ends the current upload or one still being prepared; the input keeps its listener, so a later
  // choice starts a new one.
  return cancel;
}
