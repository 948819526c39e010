import { join } from 'node:path';
import { keep_log } from './log.ts';
import { print_mail } from './mails.ts';
import { startServer } from './server.ts';

keep_log();
const port = Number(process.env.PORT ?? 8400);
const server = await startServer({
  port,
  catalogue_port: port && port + 1,
  host: process.env.HOST,
  for_tests: !!process.env.FOR_TESTS,
  address_header: process.env.ADDRESS_HEADER,
  on_mail: print_mail,
  store: join(import.meta.dirname, '../things.sqlite'),
});

/** Each app's web pages have a host of their own, which browsers find on this machine. */
function web_address(app: string): string {
  const address = new URL(server.url);
  address.hostname = `${app}.apps.localhost`;
  return address.href;
}

console.log(`
  The example app is at ${server.url}
  All element types are at ${server.url}/elements
  A service of books, for apps to call, is at ${server.catalogue_url}/books
  As web pages: ${web_address('example')} and ${web_address('elements')}
  Its author changes it at ${web_address('editor')}page?id=example&tab=Design#${server.author()}
`);
