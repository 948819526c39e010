/*
 * Starts a page in the browser: start_page loads the search library if the app's settings call for
 * it, then runs setup, and only then load_page.
 */
import './prelude';
import './page.css';
import './print.css';
import type { AuthorValue } from '@/lang/contracts/values';
import type { AppData } from '@/mobile/app_data';
import { load_search_library } from '@/shared/search_library.page';
import { load_page } from './load_page';
import { setup } from './setup';
import './shared_by_parts';

export { load_app } from './load_page';
export { load_parts } from './parts';
export { setup };

export interface PageProperties {
  app_data: AppData;
}

/** Shows the page that the address names. */
export async function start_page({ app_data }: PageProperties): Promise<void> {
  // Apps without an algolia_application_id skip this wait, and a failure here ends the start
  // before setup runs.
  if (has_outside_index(app_data)) await load_search_library();
  setup();
  await load_page(app_data);
}

function has_outside_index({ appjson }: AppData): boolean {
  const settings = appjson.settings as AuthorValue;
  return !!settings?.client_safe?.general_keys?.algolia_application_id;
}
