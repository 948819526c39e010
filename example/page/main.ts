import './settings.ts';
import type { InstanceMode } from '@/core/element_instance';
import type { AppData } from '@/mobile/app_data';
import { type PageProperties, start_page } from '@/web/index';
import { appData } from '../app/index.ts';
import * as elements from '../elements/index.ts';
import { definition } from '../served_app.ts';

declare global {
  /** What to start with in place of the example's own app: browser tests set it. */
  var example_page_properties: PageProperties | undefined;
}

/** Each app has a host of its own: the served one, and that of the element types' small views. */
const { hostname, origin, search } = window.location;
const query = new URLSearchParams(search);
const view = query.get('view');
const built_in = () =>
  hostname.startsWith('elements.')
    ? elements.appData(origin, view ?? undefined)
    : appData(origin, definition);

/** The server names the place of an app that has been edited since the page was built. */
async function app_data(): Promise<AppData> {
  const place = document.querySelector<HTMLMetaElement>('meta[name="app-data"]')?.content;
  if (!place) return built_in();
  const reply = await fetch(place);
  if (!reply.ok) throw new Error(`The app can not be loaded from ${place}: ${reply.status}`);
  return (await reply.json()).jsonAsset;
}

const properties = globalThis.example_page_properties ?? { app_data: await app_data() };
const mode = query.get('mode') as InstanceMode | null;
if (mode) {
  const { open_canvas } = await import('./canvas.tsx');
  open_canvas(properties.app_data, mode, view);
} else start_page(properties);
