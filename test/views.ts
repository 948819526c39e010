/** Small apps for browser tests: views, and what stands on them. */
import type { Page } from '@playwright/test';
import { type Definition, ship } from '../example/app/ship.ts';
import { by_id, type Identified, type Stored } from '../example/app/stored_forms.ts';
import { translation_data } from '../example/app/texts.ts';
import type { RunningServer } from '../example/server/server.ts';
import { host_gives } from './start.ts';

interface Parts extends Stored {
  elements?: Identified[];
  workflows?: Identified[];
}

const node = (type: string, id: string, { elements = [], workflows, ...more }: Parts) => ({
  ...{ id, name: id, type, elements: by_id(...elements) },
  ...(workflows && { workflows: by_id(...workflows) }),
  ...more,
});

export const element = (type: string, id: string, properties: Stored = {}, parts: Parts = {}) =>
  node(type, id, { properties, ...parts });

/** Is as tall as it says. */
export const group = (id: string, height: number, properties: Stored = {}, parts: Parts = {}) => {
  const size = {
    single_height: true,
    min_height_css: `${height}px`,
    max_height_css: `${height}px`,
  };
  return element('Group', id, { container_layout: 'column', ...size, ...properties }, parts);
};

export const reusable = (id: string, properties: Stored = {}, parts: Parts = {}) =>
  element(
    'CustomDefinition',
    id,
    {
      ...{ custom_element_platform: 'mobile', element_version: 5, responsive_version: 1 },
      ...{ container_layout: 'column', ...properties },
    },
    parts,
  );

export const view = (id: string, properties: Stored = {}, parts: Parts = {}) =>
  element(
    'Page',
    id,
    { container_layout: 'column', element_version: 5, responsive_version: 1, ...properties },
    { is_mobile_view: true, ...parts },
  );

interface App {
  views: Identified[];
  settings?: Stored;
  /** Such as the tab bar. */
  global_elements?: Identified[];
  /** Reusable elements. */
  element_definitions?: Identified[];
  user_types?: Definition['user_types'];
}

/** Opens the app on the first of its views. */
export async function open_app(
  page: Page,
  server: RunningServer,
  { views, settings, global_elements = [], element_definitions = [], user_types }: App,
): Promise<void> {
  const client_safe = {
    kestro_version: 30,
    app_language: 'en_us',
    initial_mobile_view: views[0]?.id,
    project: { mobile_app_editor: true, web_app_editor: false },
    ...settings,
  };
  const definition = {
    ...{ _id: 'small-app', app_version: 'live', last_change: 1 },
    settings: { client_safe },
    mobile_views: by_id(...views) as never,
    global_elements: by_id(...global_elements),
    element_definitions: by_id(...element_definitions) as never,
    user_types,
  };
  server.serve(definition);
  const originallyBundledAppData = { ...ship(definition), base_url: server.url, translation_data };
  await host_gives(page, { originallyBundledAppData });
  await page.goto('/');
}
