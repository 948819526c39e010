import { option_sets, user_types } from './data.ts';
import type { Definition } from './ship.ts';
import { styles } from './styles.ts';
import { add_book } from './views/add_book.ts';
import { home } from './views/home.ts';

/** The whole app in readable form: a list of books to read. */
export const definition: Definition = {
  _id: 'example',
  app_version: 'live',
  last_change: 1,
  settings: {
    client_safe: {
      kestro_version: 30,
      app_language: 'en_us',
      initial_mobile_view: home.id,
      project: { mobile_app_editor: true, web_app_editor: false },
    },
  },
  mobile_views: { home, add_book },
  user_types,
  option_sets,
  styles,
};
