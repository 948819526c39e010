import type { ApiParameter } from '@/lang/contracts/api_definition';
import { OwnerError } from '@/u/shared/errors';
import { is_secret } from './parameters';

/** The characters of a token, as HTTP has them (RFC 7230). */
const NAME = /^[\w!#$%&'*+.^`|~-]+$/;
/** What a header can carry without an encoding: no control character but the tab. */
const VALUE = /^[\t\x20-\x7e\x80-\xff]+$/;

export const validate_header_name = (name: unknown): boolean =>
  typeof name === 'string' && NAME.test(name);

export const validate_header_value = (value: unknown): boolean =>
  value != null && VALUE.test(String(value));

export function check_header_name(name: unknown, owner: string): void {
  if (validate_header_name(name)) return;
  throw new OwnerError('Header name is not correct', {
    display: `${owner} error: this header name is not correct ${name ?? ''}`,
    is_for_owner: true,
  });
}

export function check_header_value(
  entry: ApiParameter,
  value: unknown,
  owner: string,
  message = 'header value is not correct',
): void {
  if (validate_header_value(value)) return;
  const shown = is_secret(entry) ? '' : (value ?? '');
  throw new OwnerError(message, {
    display: `${owner} error: this header value for ${entry.key} is not correct ${shown}`,
    is_for_owner: true,
  });
}
