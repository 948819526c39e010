/*
 * Drives a real server over HTTP and checks which location header a shop link is answered with
 * after its page has been renamed twice. Each call of serve replaces the app's definition, so the
 * order of calls is the history of the names.
 */
import * as http from 'node:http';
import { afterAll, expect, test } from 'vitest';
import { startServer } from '../server.ts';

const server = await startServer();
afterAll(() => server.close());

const serve = (...names: string[]) => {
  // The id comes from the position, so serving "food" where "menu" stood renames page_1.
  const pages = Object.fromEntries(names.map((name, at) => [at, { id: `page_${at}`, name }]));
  server.serve({ _id: 'shop', app_version: 'live', pages });
};
/** Where somebody is sent who follows a link to the shop. */
const sent_to = (path: string) =>
  new Promise((resolve) => {
    const { port } = new URL(server.url);
    const options = { port, path, headers: { host: `shop.apps.localhost:${port}` } };
    http.get(options, (reply) => resolve(reply.resume().headers.location));
  });

test('links find a page that has another name now, until another page has theirs', async () => {
  serve('index', 'menu');
  serve('index', 'food');
  serve('index', 'to eat');
  expect(await sent_to('/menu/soups?day=1')).toBe('/to%20eat/soups?day=1');
  expect(await sent_to('/version-live/food')).toBe('/version-live/to%20eat');
  serve('index', 'to eat', 'menu');
  expect(await sent_to('/menu')).toBeUndefined();
  expect(await sent_to('/gone')).toBeUndefined();
});
