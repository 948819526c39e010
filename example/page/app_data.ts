import type { AppData } from '@/mobile/app_data';
import { at_address } from '../app/at_address.ts';
import { shipped } from '../shipped_app.ts';

const { hostname, origin, search } = window.location;

async function load(): Promise<AppData> {
  // An app that has been edited since the page was built.
  const place = document.querySelector<HTMLLinkElement>('#app-data')?.href;
  if (place) {
    const reply = await fetch(place);
    if (!reply.ok) throw new Error(`The app can not be loaded from ${place}: ${reply.status}`);
    return (await reply.json()).jsonAsset;
  }
  // The element types' small views have a host of their own.
  if (hostname.startsWith('elements.')) {
    const elements = await import('../elements/index.ts');
    return elements.appData(origin, new URLSearchParams(search).get('view') ?? undefined);
  }
  return at_address(origin, shipped);
}

/** It is at work before the runtime has arrived. */
export const app_data = load();
