import './settings.ts';
import { type PageProperties, start_page } from '@/web/index';
import { appData } from '../app/index.ts';
import * as elements from '../elements/index.ts';

declare global {
  /** What to start with in place of the example's own app: browser tests set it. */
  var example_page_properties: PageProperties | undefined;
}

/** Each app has a host of its own: the reading list, and that of the element types' small views. */
const app_data = window.location.hostname.startsWith('elements.') ? elements.appData : appData;

start_page(globalThis.example_page_properties ?? { app_data: app_data(window.location.origin) });
