/** Small apps for browser tests: views, and what stands on them. */
import type { Page } from '@playwright/test';
import { type Definition, ship } from '../example/app/ship.ts';
import { by_id, type Identified, type Stored, value } from '../example/app/stored_forms.ts';
import { translation_data } from '../example/app/texts.ts';
import type { RunningServer } from '../example/server/server.ts';
import { host_gives } from './start.ts';

interface Parts extends Stored {
  elements?: Identified[];
  workflows?: Identified[];
}

const node = (type: string, id: string, { elements = [], workflows, ...more }: Parts) => ({
  id,
  name: id,
  type,
  elements: by_id(...elements),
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
      custom_element_platform: 'mobile',
      element_version: 5,
      responsive_version: 1,
      container_layout: 'column',
      ...properties,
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

/** One of the web. */
export const web_page = (id: string, properties: Stored = {}, parts: Parts = {}) =>
  view(id, properties, { is_mobile_view: false, ...parts });

/** What is different about an element while its state of that name holds. */
export const while_it = (name: string, properties: Stored) => ({
  0: { name, condition: value('ThisElement', {}, { name }), properties },
});

interface App {
  views?: Identified[];
  pages?: Identified[];
  settings?: Stored;
  /** Such as the tab bar. */
  global_elements?: Identified[];
  /** Reusable elements. */
  element_definitions?: Identified[];
  user_types?: Definition['user_types'];
  plugins?: Definition['plugins'];
  /** The settings that only the server has. */
  secrets?: Stored;
}

/** Has the server run the app, and gives what runs it in a browser. */
export function serve(server: RunningServer, app: App) {
  const { views = [], pages = [], settings, user_types, plugins, secrets } = app;
  const { global_elements = [], element_definitions = [] } = app;
  const client_safe = {
    kestro_version: 30,
    app_language: 'en_us',
    initial_mobile_view: views[0]?.id,
    project: { mobile_app_editor: true, web_app_editor: false },
    ...settings,
  };
  const definition = {
    _id: 'small-app',
    app_version: 'live',
    settings: { client_safe, ...(secrets && { secure: secrets }) },
    pages: by_id(...pages) as never,
    mobile_views: by_id(...views) as never,
    global_elements: by_id(...global_elements),
    element_definitions: by_id(...element_definitions) as never,
    user_types,
    plugins,
  };
  server.serve(definition);
  return { ...ship(definition), base_url: server.url, translation_data };
}

/** An app that is still open would start anew by itself as soon as the server runs another. */
const leave = (page: Page) => page.goto('about:blank');

/** Opens the app on the first of its views. */
export async function open_app(page: Page, server: RunningServer, app: App): Promise<void> {
  await leave(page);
  await host_gives(page, { originallyBundledAppData: serve(server, app) });
  await page.goto('/');
}

/** Where an app's web pages are. */
export const web_address = (server: RunningServer, app = 'example') =>
  server.url.replace('127.0.0.1', `${app}.apps.localhost`);

/** Opens a web page of the app, by its name. */
export async function open_page(
  page: Page,
  server: RunningServer,
  app: App,
  name = app.pages?.[0]?.id,
): Promise<void> {
  await leave(page);
  await page.addInitScript(
    (app_data) => {
      globalThis.example_page_properties = { app_data };
    },
    serve(server, app),
  );
  await page.goto(`${web_address(server, 'small-app')}/${name}`);
}

/** What an app needs whose users sign in at the catalogue of books. */
export function readers_login({ catalogue_url }: RunningServer) {
  const plugin_api = {
    human: 'Readers',
    auth: 'oauth2_user' as const,
    add_to_header: true,
    authentication_url: `${catalogue_url}/login`,
    generate_token_from_code_uri: `${catalogue_url}/token`,
    oauth_user_data_call: `${catalogue_url}/me`,
    id_path: 'reader.id',
  };
  return {
    plugins: { readers: { plugin_api } },
    settings: { plugins: { readers: '1.0.0' }, readers_appid: 'reading-list' },
    secrets: { readers_appsecret: 'secret-of-the-reading-list' },
  };
}
