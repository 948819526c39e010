/*
 * Answers the needs of outside calls by passing most of them over the wire as JSON; XML and
 * signatures are handled right here. The private settings are fetched once, when the host is made,
 * and the object that comes back is shared with `client_config`.
 */
import { createSign } from 'node:crypto';
import { fromUint8Array } from 'js-base64';
import xml2js from 'xml2js';
import client_config from '@/client_config';
import type { CallHost } from '@/lang/contracts/service';
import { from_json_client } from '@/u/shared/errors';
import type { CallStorage, Wire } from './host.ts';

/** What the server does for calls to outside services, whoever they are made for. */
export function call_host_over(wire: Wire, appname: string): CallHost {
  function ask<Name extends keyof CallStorage>(
    name: Name,
    ...args: Parameters<CallStorage[Name]>
  ): ReturnType<CallStorage[Name]> {
    const { value, error } = JSON.parse(wire.ask(name, JSON.stringify(args)));
    // The other side's error arrives as plain JSON, so it is made into an error again and thrown
    // to the caller.
    if (error) throw from_json_client(error);
    return value;
  }

  // They win over those of the definition, which the server never changes.
  const private_settings = ask('private_settings');
  client_config.private_app_settings_override = { [appname]: private_settings };

  return {
    store_file: ({ name, content_type = '', body }) =>
      ask('store_file', name, content_type, fromUint8Array(body)),
    parse_xml(text) {
      let tree: unknown;
      // With `async: false` the callback runs before `parseString` returns, so `tree` is set by
      // then.
      new xml2js.Parser({ async: false }).parseString(text, (error, result) => {
        if (error) throw error;
        tree = result;
      });
      return tree;
    },
    sign: (text, private_key) =>
      createSign('RSA-SHA256').update(text).sign(private_key, 'base64url'),
    small: (key, value) => ask('small', key, value) ?? undefined,
    login_tokens: (account, tokens) => ask('login_tokens', account, tokens) ?? undefined,
    set_private_setting(name, value) {
      // Changes the shared object in place, so `client_config` has the new value without another
      // fetch.
      private_settings[name] = value;
      ask('set_private_setting', name, value);
    },
  };
}
