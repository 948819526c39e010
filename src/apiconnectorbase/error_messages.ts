import { text_of } from '@/external/response_to_data';
import type { CallReply } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { forms_of } from '@/shared/secrets';
import { escape_regex } from './regex_utilities';

/**
 * What people read of a refusal, as plain text: whoever makes markup of it escapes it. The keys of the
 * app, which may stand in it, are hidden.
 */
export function get_error_message(
  { statusCode, body }: CallReply,
  call?: AuthorValue,
  is_plugin = false,
): string | null {
  if (statusCode >= 200 && statusCode <= 299) return null;
  const name = call?.human || 'this service';
  const told = () => hide(text_of(body), call?.get_values_to_sanitize?.() ?? []);
  if (statusCode >= 400 && statusCode <= 499) {
    const advice = is_plugin
      ? 'Please contact the plugin author directly for feedback.'
      : 'Please consult their documentation to ensure your call is setup properly.';
    return `The service ${name} just returned an error (HTTP ${statusCode}). ${advice} Raw error:\n\n${told()}`;
  }
  if (statusCode >= 500 && statusCode <= 599) {
    return `Temporary error connecting to ${name} (raw message: ${told()})`;
  }
  return `Error connecting to ${name}: expected a 2XX statusCode but got ${statusCode}`;
}

function hide(text: string, secrets: readonly unknown[]): string {
  const lengths = new Map<string, number>();
  for (const secret of secrets) {
    if (secret == null || secret === '') continue;
    for (const form of forms_of(String(secret))) lengths.set(form, String(secret).length);
  }
  if (!lengths.size) return text;
  // A short one that begins a longer one would uncover the rest of it.
  const known = [...lengths.keys()].sort((a, b) => b.length - a.length).map(escape_regex);
  return text.replace(new RegExp(known.join('|'), 'g'), (one) => `sanitized${lengths.get(one)}`);
}
