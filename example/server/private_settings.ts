import { definition as example } from '../app/definition.ts';
import { book_talk_id } from '../app/plugins/book_talk.ts';
import type { Definition } from '../app/ship.ts';

/**
 * What only the server knows of the example app: where its catalogue is, and the key for it. Each
 * value stands at the same place as what phones know of the same call.
 */
export function with_private_settings(app: Definition, catalogue_url: string): Definition {
  if (app._id !== example._id) return app;
  const apiconnector2_apis = {
    catalogue: {
      private_key: 'key-of-the-reading-list',
      calls: {
        find: { url: `${catalogue_url}/books/[number]` },
        summarize: { url: `${catalogue_url}/books/[number]/summary` },
        recommend: { url: `${catalogue_url}/recommendations` },
      },
    },
    readers: {
      appsecret: 'secret-of-the-reading-list',
      generate_token_from_code_uri: `${catalogue_url}/token`,
      oauth_user_data_call: `${catalogue_url}/me`,
    },
  };
  /** A plugin's keys stand by their names behind its id. */
  const of_plugins = {
    [`${book_talk_id}_appsecret`]: 'key-of-the-reading-list',
    [`${book_talk_id}_by_author_url_params_home`]: catalogue_url,
  };
  return {
    ...app,
    settings: {
      ...app.settings,
      secure: { ...app.settings?.secure, apiconnector2_apis, ...of_plugins },
    },
  };
}
