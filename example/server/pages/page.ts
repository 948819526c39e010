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
  /** Whether the built page has the app with it. Any other it asks the server for. */
  is_built_in(app: Definition): boolean;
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
  apps?: WebApps,
): Promise<Response | undefined> {
  const address = new URL(request.url);
  const host_name = app_named(address.hostname);
  const has_pages = host_name !== undefined || address.origin === apps?.home;
  const app = has_pages ? apps?.app(host_name, address) : undefined;
  const pages = records_in(app?.pages);
  const name = pathname.split('/')[1] || 'index';
  const is_known = pages.some(([, one]) => one.name === name);
  const is_phone = PHONE.test(pathname) && !is_known;
  if (host_name === undefined && (is_phone || !pages.length)) {
    return built_file(is_phone ? '/index.html' : pathname, request);
  }
  const file = await built_file(pathname, request);
  // A page that asks for a part of an older build has to hear that it is gone.
  if (file || pathname.startsWith('/web/')) return file;

  const document = await built_file('/web/index.html', request);
  if (document && host_name === 'editor') {
    const text = (await document.text()).replace('<title>Kestro</title>', EDITOR);
    return new Response(text, document);
  }
  const name_now = !is_known && app && apps?.page_name_now(app, name);
  if (name_now) {
    const rest = pathname.split('/').slice(2);
    const path = [version_path(request.url), encodeURIComponent(name_now), ...rest].join('/');
    // Another page may have the name tomorrow.
    return new Response(null, { status: 302, headers: { location: path + address.search } });
  }
  if (!document || !apps || !app) return document;
  const { head, body, parts } = await written_for(
    app,
    name,
    apps.read_words(app, reader_at(request)),
  );
  const modules = parts.map((part) => `../../src/web/parts/${part}.ts`);
  if (host_name === 'elements') modules.push('../../elements/index.ts');
  const scripts = await scripts_of(modules);
  const data = `${version_path(request.url)}/api/1.1/mobile/user-assets`;
  const app_data = apps.is_built_in(app)
    ? ''
    : `\n    <link id="app-data" rel="preload" as="fetch" crossorigin href="${data}" />`;
  const text = (await document.text())
    .replace(AFTER_SCRIPTS, () => scripts + AFTER_SCRIPTS)
    .replace(/<title>.*<\/title>/, () => head + app_data)
    .replace('<body>', () => `<body>${body}`);
  // Search engines forget a page that is gone.
  const status = is_known ? 200 : 404;
  return packed_document(text, request, { status, headers: document.headers });
}
