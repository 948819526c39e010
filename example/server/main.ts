import { join } from 'node:path';
import { keep_log } from './log.ts';
import { print_mail } from './mails.ts';
import { web_address } from './page.ts';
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

console.log(`
  The example app is at ${server.url}
  All element types are at ${server.url}/elements
  A service of books, for apps to call, is at ${server.catalogue_url}/books
  As web pages: ${web_address(server.url, 'example')} and ${web_address(server.url, 'elements')}
  Its author changes it at ${web_address(server.url, 'editor')}/page?id=example&tab=Design#${server.author()}
`);
