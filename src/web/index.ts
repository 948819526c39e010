import './prelude';
import type { AppData } from '@/mobile/app_data';

export interface PageProperties {
  app_data: AppData;
}

/** Shows the page that the address names. */
export function start_page({ app_data }: PageProperties): void {
  document.title = app_data.appjson.appname ?? app_data.appjson._id;
}
