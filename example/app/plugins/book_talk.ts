/*
 * Defines a plugin with two actions and one call to an outside service, and the helpers by which
 * the rest of the app refers to them. The actions' code is kept as text: sharing hands a message
 * to the phone, while the reading time is worked out on the server and comes back under the names
 * in `return_value`. For 300 pages that is 450 minutes: 7.5 hours, rounded to 8, and 15 days of 30
 * minutes; 10 pages still give 1 hour and 1 day.
 */
import type { PluginDefinition } from '@/lang/contracts/plugin_definition';
import { type Message, type Stored, value } from '../stored_forms.ts';

/**
 * The plugin table and the version table use this id as a key, and both helpers below build their
 * names from it. It has to differ from the id of every other plugin, because in those tables a
 * second entry with the same key would replace the first.
 */
export const book_talk_id = '1700000000050x000000000000000002';

/**
 * Describes a field that takes a text. The name has to repeat the key under which the field
 * stands, since the action's code reads the value by it, as in `properties.title`. Fields for
 * numbers and dates are written out, because the kind of value is fixed here.
 */
const text = (name: string, caption: string) => ({
  name,
  caption,
  editor: 'DynamicValue',
  value: 'text',
});

/** What plugins do without an element: on the phone, on the app's server, and at an outside service. */
export const book_talk: PluginDefinition = {
  human: 'Book talk',
  dependencies: { plugin_api_version: '4' },
  plugin_actions: {
    share: {
      display: 'Share a book',
      type: 'client_side_mobile',
      fields: { title: text('title', 'Title'), author: text('author', 'Author') },
      code: {
        client: {
          fn: `function(properties, context) {
            const { Share } = context.libraries['react-native'];
            const message = properties.title + ', by ' + properties.author;
            // Who has no way to share, and who changes his mind, goes on reading.
            Share.share({ message }).catch(() => {});
          }`,
        },
      },
    },
    reading_time: {
      display: 'Tell the reading time',
      type: 'server_side',
      fields: {
        pages: { name: 'pages', caption: 'Pages', editor: 'DynamicValue', value: 'number' },
        begins: { name: 'begins', caption: 'Begins on', editor: 'DynamicValue', value: 'date' },
      },
      code: {
        server: {
          fn: `function(properties, context) {
            const minutes_for_page = 1.5;
            const minutes_a_day = 30;
            const hours = Math.max(1, Math.round(properties.pages * minutes_for_page / 60));
            const days = Math.ceil(properties.pages * minutes_for_page / minutes_a_day);
            const done = new Date(properties.begins);
            done.setDate(done.getDate() + days);
            return { hours, done };
          }`,
        },
      },
      return_value: {
        hours: { name: 'hours', caption: 'hours', value: 'number' },
        done: { name: 'done', caption: 'done on', value: 'date' },
      },
    },
  },
  /** Its key, and where it is, stand in settings that only the app's server has. */
  plugin_api: {
    human: 'Catalogue',
    auth: 'private_key_header',
    token_param_name: 'x-api-key',
    calls: {
      by_author: {
        name: 'Books by an author',
        publish_as: 'data',
        method: 'get',
        initialized: true,
        url: '[home]/books?search=[author]',
        url_params: {
          home: { key: 'home', visibility: 'secret' },
          author: { key: 'author', visibility: 'public' },
        },
        types: JSON.stringify({
          'plugin_api.by_author': {
            caption: 'Books by an author',
            fields: { _p_total: { caption: 'total', ret_ktype: 'number' } },
          },
        }),
      },
    },
  },
};

/**
 * Gives the type of the action as workflows store it, the id and the name joined by a hyphen,
 * whereas the provider in `books_by` joins them with a dot. The names are listed in the
 * parameter's type, so an action added to the plugin has to be added here before it can be used.
 */
export const book_talk_action = (name: 'share' | 'reading_time') => `${book_talk_id}-${name}`;

/** How many books of the author the catalogue has. */
export const books_by = (author: unknown, ...more: Message[]): Stored =>
  value(
    'GetDataFromAPI',
    { provider: `${book_talk_id}.by_author`, url_params_author: author },
    '_p_total',
    ...more,
  );
