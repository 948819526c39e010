import { hide_secrets } from '@/external/hide_secrets';
import { text_of } from '@/external/response_to_data';
import type { CallReply } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';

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
  const told = () => hide_secrets(text_of(body), call);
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
