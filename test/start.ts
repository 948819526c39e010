import type { Page } from '@playwright/test';
import { definition } from '../example/app/definition.ts';
import { ship } from '../example/app/ship.ts';
import { translation_data } from '../example/app/texts.ts';
import { number_of } from '../example/app/version_number.ts';
import type { AppData, StartProperties } from '../src/mobile/App.tsx';

/** App data of the example whose first view has this name; `settings` are its public ones. */
export function app_data(
  base_url = '',
  name: string,
  { settings, ...more }: Partial<AppData> & { settings?: Record<string, unknown> } = {},
): AppData {
  const { home, ...views } = definition.mobile_views ?? {};
  const named = {
    ...definition,
    mobile_views: { ...views, home: { ...home, id: 'home', name } },
    settings: { client_safe: { ...definition.settings?.client_safe, ...settings } },
    // It is the example for the server, too.
    last_change: number_of(definition),
  };
  return { ...ship(named), base_url, translation_data, ...more };
}

/** The host starts the app with these properties from now on, also after a reload. */
export async function host_gives(page: Page, properties: StartProperties): Promise<void> {
  await page.addInitScript((given) => {
    globalThis.example_start_properties = given;
  }, properties);
}
