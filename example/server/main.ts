import { join } from 'node:path';
import { print_mail } from './mails.ts';
import { startServer } from './server.ts';

const server = await startServer({
  port: Number(process.env.PORT ?? 8400),
  host: process.env.HOST,
  on_mail: print_mail,
  store: join(import.meta.dirname, '../things.sqlite'),
});
console.log(`
  The example app is at ${server.url}
  All element types are at ${server.url}/elements
`);
