import {
  type BrowserContext,
  test as base,
  expect,
  type Locator,
  type Page,
} from '@playwright/test';
import { example_reader } from '../example/server/first_things.ts';
import { type RunningServer, startServer } from '../example/server/server.ts';

interface World {
  /** App data comes over HTTPS only: `test.use({ https: true })`. */
  https: boolean;
  server: RunningServer;
}

/** The last of a console. */
const LINES = 40;

/** Each test gets a server of its own, and relative addresses lead there. */
export const test = base.extend<World>({
  https: [false, { option: true }],
  server: async ({ https }, use) => {
    const server = await startServer({ https, for_tests: true });
    await use(server);
    await server.close();
  },
  // Newer app data is asked for at the address that the app has among the platform's apps.
  baseURL: async ({ server, https }, use) =>
    use(https ? server.url.replace('127.0.0.1', 'example.apps.localhost') : server.url),
  ignoreHTTPSErrors: async ({ https }, use) => use(https),
  // What a test waits for in vain, the page's console often explains.
  context: async ({ context }, use, test) => {
    const lines: string[] = [];
    context.on('console', (message) => lines.push(`[${message.type()}] ${message.text()}`));
    context.on('weberror', (error) => lines.push(`[uncaught] ${error.error().stack}`));
    await use(context);
    if (test.status === test.expectedStatus || !lines.length) return;
    console.log(`The page's console:\n${lines.slice(-LINES).join('\n')}`);
  },
});

export { expect };

/** A text on the newest view that has it: those that it covers keep their texts, and so do hidden tabs. */
export const seen = (page: Page, text: string): Locator =>
  page.getByText(text, { exact: true }).filter({ visible: true }).last();

/** Waits until the view of that name has the focus. A page that restarts meanwhile can't be asked. */
export const see_view = (page: Page, name: string): Promise<void> =>
  expect.poll(() => page.evaluate(focused_view).catch(() => undefined)).toBe(name);

const focused_view = 'globalThis.Lib?.()?.native_bridge.currentView?.element.name()';

/** Who has the context may change the app. */
export async function sign_in_author(
  context: BrowserContext,
  server: RunningServer,
): Promise<void> {
  const [name = '', value = ''] = server.author().split('=');
  const url = server.url.replace('127.0.0.1', 'editor.apps.localhost');
  await context.addCookies([{ name, value, url }]);
}

/** Ida holds all phones of the test from now on. */
export async function sign_in(context: BrowserContext, server: RunningServer): Promise<void> {
  const [name = '', value = ''] = server.session(example_reader.id).split('=');
  await context.addCookies([{ name, value, url: server.url }]);
}
