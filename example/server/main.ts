import { join } from 'node:path';
import { startServer } from './server.ts';

const server = await startServer({
  port: Number(process.env.PORT ?? 8400),
  host: process.env.HOST,
  store: join(import.meta.dirname, '../things.sqlite'),
});
console.log(`
  The example app is at ${server.url}
  All element types are at ${server.url}/elements
`);
