import { apis } from './apis.ts';
import { option_sets, user_types } from './data.ts';
import { look_settings } from './look.ts';
import { home as home_page } from './pages/home.ts';
import { older as older_page } from './pages/older.ts';
import { plugin_versions, plugins } from './plugins/index.ts';
import { remind } from './reminders.ts';
import { book_card } from './reusable/book_card.ts';
import { order_sheet } from './reusable/order_sheet.ts';
import type { Definition } from './ship.ts';
import { styles } from './styles.ts';
import { tab_bar } from './tab_bar.ts';
import { add_book } from './views/add_book.ts';
import { book } from './views/book.ts';
import { catalogue } from './views/catalogue.ts';
import { home } from './views/home.ts';
import { my_list } from './views/my_list.ts';
import { new_password } from './views/new_password.ts';
import { second_factor } from './views/second_factor.ts';
import { sign_in } from './views/sign_in.ts';
import { you } from './views/you.ts';

/** The whole app in readable form: a reading list that its readers share. */
export const definition: Definition = {
  _id: 'example',
  app_version: 'live',
  settings: {
    client_safe: {
      kestro_version: 30,
      app_language: 'en_us',
      initial_mobile_view: home.id,
      global_tab_bar: tab_bar.id,
      twofa_auth: true,
      twofa_name: 'Reading list',
      check_2fa_page: sign_in.id,
      mobile: { photo_library_access_enabled: true },
      built_in_mobile_views: { reset_password: new_password.id },
      project: { mobile_app_editor: true, web_app_editor: false },
      plugins: { apiconnector2: true, ...plugin_versions },
      apiconnector2_apis: apis,
      ...look_settings,
    },
  },
  pages: { home_page, older_page },
  mobile_views: {
    home,
    my_list,
    you,
    book,
    add_book,
    sign_in,
    catalogue,
    new_password,
    second_factor,
  },
  api: { remind },
  element_definitions: { book_card, order_sheet },
  global_elements: { tab_bar },
  user_types,
  option_sets,
  styles,
  plugins,
};
