import './settings.ts';
import type { InstanceMode } from '@/core/element_instance';
import { load_parts, type PageProperties, start_page } from '@/web/index';
import { app_data } from './app_data.ts';

declare global {
  /** What to start with in place of the example's own app: browser tests set it. */
  var example_page_properties: PageProperties | undefined;
  /** Looks after the files that the page waits for (`index.html`). */
  var kestro_rescue: AbortController | undefined;
}

async function start(): Promise<void> {
  if (globalThis.kestro_bundle_name === 'edit') {
    await import('./editor.tsx');
    // From here on a restart would cost an author his work.
    globalThis.kestro_rescue?.abort();
    return;
  }
  const properties = globalThis.example_page_properties ?? { app_data: await app_data };
  const query = new URLSearchParams(window.location.search);
  const mode = query.get('mode') as InstanceMode | null;
  try {
    if (mode) {
      const [{ open_canvas }] = await Promise.all([import('./canvas.tsx'), load_parts()]);
      open_canvas(properties.app_data, mode, query.get('view'));
    } else await start_page(properties);
  } finally {
    // All has come: what fails now would fail again.
    globalThis.kestro_rescue?.abort();
  }
}

// What it loads imports this file: to wait for it here would be to wait for ever.
void start();
