import './settings.ts';
import type { InstanceMode } from '@/core/element_instance';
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
const app_data = () =>
  hostname.startsWith('elements.')
    ? elements.appData(origin, view ?? undefined)
    : appData(origin, definition);

const properties = globalThis.example_page_properties ?? {
  app_data: app_data(),
};
const mode = query.get('mode') as InstanceMode | null;
if (mode) {
  const { open_canvas } = await import('./canvas.tsx');
  open_canvas(properties.app_data, mode, view);
} else start_page(properties);
