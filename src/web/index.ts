import './prelude';
import './page.css';
import type { AppData } from '@/mobile/app_data';
import { load_page } from './load_page';
import { setup } from './setup';

export { load_app } from './load_page';
export { setup };

export interface PageProperties {
  app_data: AppData;
}

/** Shows the page that the address names. */
export function start_page({ app_data }: PageProperties): void {
  setup();
  load_page(app_data);
}
