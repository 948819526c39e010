import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { run_once } from '@/u/shared/async/autorun';
import { type KestroError, UserError } from '@/u/shared/errors';
import { UUID } from '@/u/shared/ids';
import { is_edit_mode } from '@/u/shared/run_environment';

/** Who may see the file and which storage takes it, as the server is told. */
export type SecurityData = Record<string, AuthorValue>;
export type GetAdditionalData = (
  callback: (error?: unknown, upload_security_data?: SecurityData) => void,
) => void;

/** The editor is an app itself, so it names the one for which it uploads. */
export function of_edited_app(security?: SecurityData): SecurityData | undefined {
  const { appname, app_version } = or_throw();
  return is_edit_mode()
    ? { ...security, appname: appname(), app_version: app_version() }
    : security;
}

/** In bytes; it may read values that are still loading. */
export type SizeLimit = () => number | null | undefined;

/** A limit that can't be told is none. */
export const exceeds = ({ size }: File, limit_fn?: SizeLimit) =>
  new Promise<boolean>((resolve) => {
    if (!limit_fn) return resolve(false);
    run_once(30, limit_fn, (error, limit) => resolve(!error && !!limit && size > limit));
  });

/** `too_large` is what the receiver says of a file that it finds too large. */
export function error_of_upload(
  request: XMLHttpRequest,
  uri: string,
  too_large: string,
): KestroError {
  const { status, responseText } = request;
  if (status >= 400 && status < 500 && responseText.includes(too_large)) {
    return new UserError('FILE_TOO_LARGE');
  }
  return or_throw().location.response_to_error(request, {
    uri,
    method: 'post',
    // The user's file and the right to store it are no business of the log.
    request_data: {},
    fiber_id: UUID(),
  });
}
