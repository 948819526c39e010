import { ensure_kestro_error } from '@/u/shared/errors';
import { json_stringify } from '@/u/shared/k_object';

/** What an error says, as JSON text: an error on its own would read "{}". */
export function error_json(error: unknown): string {
  const { message, args } = ensure_kestro_error(error);
  return json_stringify({ message, ...args }, null, true);
}
