import type { Definition } from '../../app/ship.ts';
import { records_in } from '../../app/stored_forms.ts';
import { app_named } from '../addresses.ts';
import { reader_at } from '../reader.ts';
import type { Reader } from '../runtime/host.ts';
import { version_path } from '../visit.ts';
import { built_file, packed_document } from './built_files.ts';
import { scripts_of } from './late_scripts.ts';
import { type ReadWords, written_for } from './page_head.ts';

/**
 * What a browser shows as a phone: the served app, also by a link for a new password, and the element types.
 * Where the app's web pages are, too, "/phone" is its first address.
 */
const PHONE = /^\/(phone|reset_pw|elements(\/\w*)?)?$/;

/**
 * The place behind the script that starts the page. It is the largest, and a browser asks a host for six files
 * at once: none that is named before it may keep it waiting.
 */
const AFTER_SCRIPTS = '</head>';

/** Has the page's script open the editor. */
const EDITOR = "<title>Editor</title>\n    <script>kestro_bundle_name = 'edit';</script>";

/** Whose words the documents of web pages begin with. */
export interface WebApps {
  /** Where the served app has its web pages, if not at the host with its name. */
  home?: string;
  /** The app of that name, or the served one, as the address wants it. */
  app(name: string | undefined, address: URL): Definition;
  read_words(app: Definition, reader: Reader): ReadWords;
  /** Whether the document, as it was built, brings the app with it. Any other it gets from the server. */
  is_built_in(app: Definition, document: string): Promise<boolean>;
  /** What a phone runs that has just taken the served app over the air. */
  start_on_phone(address: URL): Promise<object>;
  /** What the page is called now that had the name before. */
  page_name_now(app: Definition, name: string): string | undefined;
}

/**
 * What the browser gets for an address that no route answers: a file that was built, else the document
 * that shows the app. Nothing when there is none.
 */
export async function page(
  request: Request,
  pathname: string,
  apps: WebApps,
): Promise<Response | undefined> {
  const address = new URL(request.url);
  const host = app_named(address.hostname);
  const is_phone = PHONE.test(pathname);
  const as_phone = () => (is_phone ? phone(request, address, apps) : built_file(pathname, request));
  if (host === undefined && address.origin !== apps.home) return as_phone();
  const app = apps.app(host, address);
  const names = records_in(app.pages).map(([, one]) => one.name);
  const name = pathname.split('/')[1] || 'index';
  const is_known = names.includes(name);
  if (host === undefined && (!names.length || (is_phone && !is_known))) return as_phone();

  const file = await built_file(pathname, request);
  // A page that asks for a part of an older build has to hear that it is gone.
  if (file || pathname.startsWith('/web/')) return file;
  const document = await built_file('/web/index.html', request);
  if (document && host === 'editor') {
    const text = (await document.text()).replace('<title>Kestro</title>', EDITOR);
    return new Response(text, document);
  }
  const name_now = !is_known && apps.page_name_now(app, name);
  if (name_now) {
    const rest = pathname.split('/').slice(2);
    const path = [version_path(request.url), encodeURIComponent(name_now), ...rest].join('/');
    // Another page may have the name tomorrow.
    return new Response(null, { status: 302, headers: { location: path + address.search } });
  }
  if (!document) return undefined;
  const text = await with_words(await document.text(), request, app, name, apps);
  // Search engines forget a page that is gone.
  const status = is_known ? 200 : 404;
  return packed_document(text, request, { status, headers: document.headers });
}

/** A browser opens the served app as it is now: without HTTPS nothing comes to it over the air. */
async function phone(request: Request, address: URL, apps: WebApps): Promise<Response | undefined> {
  const document = await built_file('/index.html', request);
  const shows_elements = address.pathname.startsWith('/elements');
  if (!document || shows_elements) return document;
  const built = await document.text();
  if (await apps.is_built_in(apps.app(undefined, address), built)) {
    return new Response(built, document);
  }
  const properties = JSON.stringify(await apps.start_on_phone(address)).replaceAll('<', '\\u003c');
  // Whoever has set them before the page means others.
  const script = `<script>globalThis.example_start_properties ??= ${properties}</script>`;
  const text = built.replace('</head>', () => `${script}</head>`);
  return packed_document(text, request, { status: 200, headers: document.headers });
}

/** The document, with what the page says of itself, and names what else the browser has to load for it. */
async function with_words(
  document: string,
  request: Request,
  app: Definition,
  name: string,
  apps: WebApps,
): Promise<string> {
  const read_words = apps.read_words(app, reader_at(request));
  const { head, body, parts } = await written_for(app, name, read_words);
  const modules = parts.map((part) => `../../src/web/parts/${part}.ts`);
  if (app._id === 'elements') modules.push('../../elements/index.ts');
  const scripts = await scripts_of(modules);
  const data = `${version_path(request.url)}/api/1.1/mobile/user-assets`;
  const app_data = (await apps.is_built_in(app, document))
    ? ''
    : `\n    <link id="app-data" rel="preload" as="fetch" crossorigin href="${data}" />`;
  return document
    .replace(AFTER_SCRIPTS, () => scripts + AFTER_SCRIPTS)
    .replace(/<title>.*<\/title>/, () => head + app_data)
    .replace('<body>', () => `<body>${body}`);
}
