import { clean_entry } from '@/shared/clean_args';
import { type ErrorRecord, ensure_kestro_error } from '@/u/shared/errors';

/** What a phone may know of a failure: no secrets, and nothing of how the server works. */
export function told_error(thrown: unknown): Required<ErrorRecord> {
  const error = ensure_kestro_error(thrown);
  const { message = '', data } = clean_entry(error.message, error.args);
  const without_stacks = JSON.stringify(data, (key, value) =>
    key === 'stack' ? undefined : value,
  );
  return { error_class: error.constructor.name, message, args: JSON.parse(without_stacks) };
}
