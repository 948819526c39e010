import type { ApiDefinition } from '@/lang/contracts/api_definition';
import { is_plain_record } from '../../src/u/shared/k_object/kinds.ts';
import type { Stored } from './stored_forms.ts';

const CREDENTIALS = new Set(
  ['private_key', 'appsecret', 'username', 'password', 'cert_file', 'key_file'].flatMap((name) => [
    name,
    `${name}_test`,
  ]),
);

/** Of a part of an API's definition. */
export const is_secret = (part: Stored, name: string): boolean =>
  (CREDENTIALS.has(name) && typeof part[name] === 'string') ||
  name === 'token_data' ||
  (name === 'value' && (part.private === true || part.visibility === 'secret')) ||
  (name === 'url' && part.url_private === true);

/**
 * An author may write the keys of his APIs where phones read what these take: they get neither those, nor what
 * is marked as private.
 */
export const public_apis = <Apis extends Record<string, ApiDefinition>>(apis: Apis): Apis =>
  JSON.parse(
    JSON.stringify(apis, (_, part) => (is_plain_record(part) ? without_secrets(part) : part)),
  );

const without_secrets = (part: Stored): Stored =>
  Object.fromEntries(Object.entries(part).filter(([name]) => !is_secret(part, name)));
