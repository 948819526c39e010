/*
 * Turns whatever was thrown into a text for the end user. The error's own display text wins;
 * otherwise the error is reduced to a code or a message, and a code is looked up in the app's
 * translations before the English table.
 */
import { NO_TRANSLATION } from '@/constants/system_texts';
import Lib from '@/lib';
import { ensure_kestro_error, OfflineError, Unauthorized, UserError } from '@/u/shared/errors';

/** Wordings for apps whose language has none of its own. */
const ENGLISH = new Map([
  ['BAD_CONNECTION', 'We could not reach the server. Please check your connection and try again.'],
  ['BAD_REVISION', 'This app has been updated. Please restart it and try again.'],
  ['FILE_TOO_LARGE', 'This file is too large to upload.'],
  ['MISSING_INFO', 'Some information is missing.'],
  [
    'PRIVATE_FILE',
    'This file is private and has nothing to be attached to, so it was not uploaded.',
  ],
  ['NOT_ALLOWED', 'You are not allowed to do this.'],
  ['NOT_SAVED', 'What you have changed could not be saved. Please check it and try again.'],
  ['TEMPORARY_BUG', 'Sorry, something went wrong. Please try again.'],
]);

/** The text that tells the end user of an error. It never fails. */
export function human_friendly(thrown: unknown): string {
  const error = ensure_kestro_error(thrown);
  const { display } = error.args;
  if (typeof display === 'string' && display) return display;
  const code = code_of(error);
  // "That name is taken" is no code and is shown as it stands, while MISSING_INFO goes on to the
  // lookup.
  if (!/^[A-Z][A-Z0-9_]+$/.test(code)) return code;
  return translation(code) ?? ENGLISH.get(code) ?? code;
}

function code_of(error: Error): string {
  if (error instanceof OfflineError) return 'BAD_CONNECTION';
  if (error instanceof Unauthorized) return 'NOT_ALLOWED';
  // An empty message also falls through to TEMPORARY_BUG, as do errors of other classes, so that
  // their internal words don't reach the user.
  return (error instanceof UserError && error.message) || 'TEMPORARY_BUG';
}

function translation(code: string): string | undefined {
  // A failure in here would hide the error being told, so it counts as a missing translation.
  try {
    const text = Lib()?.get_text('CORE', code);
    return typeof text === 'string' && text && text !== NO_TRANSLATION ? text : undefined;
  } catch {
    return undefined;
  }
}
