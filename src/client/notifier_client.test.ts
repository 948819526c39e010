import '@/mobile/prelude';
import { afterAll, expect, test } from 'vitest';
import { NotificationTopic } from '@/constants/notifier_topics';
import { set_global_lib } from '@/lib';
import { register_logger } from '@/logger';
import { LocationService } from '@/mobile/services/LocationService';
import { startServer } from '../../example/server/server.ts';
import { get_server_time_offset, type Notice, watch } from './notifier_client';

let server = await startServer();
const location = new LocationService(`${server.url}/version-test`);
set_global_lib({ location } as never);
const logged: unknown[] = [];
register_logger({ log: (_level, message) => logged.push(message) });
afterAll(() => server.close());

const book = (id: string) => ({ id, type: 'custom.book', changes: { title_text: id } });
const topic = (id: string) => [NotificationTopic, 'example_test', id];

test('the server tells its time', async () => {
  const offset = await new Promise<number>(get_server_time_offset);
  expect(Math.abs(offset)).toBeLessThan(5000);
});

test('after a break everything is subscribed again, with the versions of that moment', async () => {
  const heard: string[] = [];
  const hear = ({ topic: name }: Notice) => heard.push(name);
  const fail = () => {
    throw new Error('somebody else');
  };
  let version = 0;
  watch(topic('known'), () => version, hear);
  watch(topic('new'), () => version, fail);
  watch(topic('new'), () => 0, hear);
  const write = () => server.write([book('known'), book('new')], 'test').known ?? 0;
  version = write();
  await expect.poll(() => heard).toEqual([topic('new').join('/')]);
  expect(logged).toEqual(['somebody else']);

  heard.length = 0;
  const { port } = new URL(server.url);
  await server.close();
  location.set_server_reachable(false);
  server = await startServer({ port: Number(port) });
  version = write();
  // The connection that is back tells that the server can be reached.
  await expect.poll(() => location.is_online()).toBe(true);
  await expect.poll(() => heard).toEqual([topic('new').join('/')]);
});
