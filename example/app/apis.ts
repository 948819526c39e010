/*
 * Describes the outside services as plain data and builds the stored expressions that ask the
 * catalogue for something. The two belong together by name: `from_catalogue('find', ...)` names
 * the provider "apiconnector2.catalogue.find", so whoever renames a call in `apis` must also
 * change the expressions that use it. The values in `given` are spread after the provider, and an
 * entry called `provider` would replace it. The calls carry no addresses here and are marked with
 * `url_private`.
 */
import type { ApiDefinition } from '@/lang/contracts/api_definition';
import { type Message, type Stored, value } from './stored_forms.ts';

/**
 * The parameter that all three calls of the catalogue share. `find` and `summarize` take it in
 * their URL, while `recommend` spreads it into `params` beside `line`, so a change of its key
 * concerns them all.
 */
const number = { number: { key: 'number' } };

/** Outside services that the app uses, as far as phones know them. The rest stands with its server. */
export const apis: Record<string, ApiDefinition> = {
  catalogue: {
    human: 'Catalogue',
    auth: 'private_key_header',
    token_param_name: 'x-api-key',
    calls: {
      find: {
        name: 'Find a book',
        method: 'get',
        initialized: true,
        wrap_error: true,
        url_private: true,
        url_params: number,
        types: {
          'catalogue.find': {
            caption: 'Book',
            fields: {
              title: { caption: 'title', ret_ktype: 'text', path: ['body', 'title'] },
              author: { caption: 'author', ret_ktype: 'text', path: ['body', 'author'] },
              pages: { caption: 'pages', ret_ktype: 'number', path: ['body', 'pages'] },
              is_refused: {
                caption: 'is refused',
                ret_ktype: 'boolean',
                path: ['returned_an_error'],
              },
            },
          },
        },
      },
      summarize: {
        name: 'Summarize a book',
        method: 'get',
        no_types: true,
        data_type: 'stream',
        url_private: true,
        url_params: number,
      },
      recommend: {
        name: 'Recommend a book',
        method: 'post',
        publish_as: 'action',
        initialized: true,
        url_private: true,
        params: { ...number, line: { key: 'line' } },
        types: {
          'catalogue.recommend': {
            caption: 'Receipt',
            fields: { receipt: { caption: 'receipt', ret_ktype: 'text' } },
          },
        },
      },
    },
  },
  readers: {
    human: 'Catalogue account',
    auth: 'oauth2_user',
    appid: 'reading-list',
    add_to_header: true,
    id_path: 'reader.id',
    authentication_url: '[home]catalogue/login',
    auth_url_params: { home: { key: 'home' } },
  },
};

/** What a call of the catalogue gives, with these values of its parameters. */
export const from_catalogue = (call: string, given: Stored, ...operators: Message[]): Stored =>
  value('GetDataFromAPI', { provider: `apiconnector2.catalogue.${call}`, ...given }, ...operators);
