/*
 * Runs the notifier client against a real example server, with only the visibility of the app
 * mocked. The tests share the server, the global lib and the list of logged messages, so their
 * order matters: the second replaces the server by a new one on the same port, and the last ones
 * put a network of their own between client and server. Since notices arrive in their own time,
 * results are polled for.
 */
import '@/mobile/prelude';
import net, { type AddressInfo, type Socket } from 'node:net';
import { afterAll, expect, test, vi } from 'vitest';
import { NotificationTopic } from '@/constants/notifier_topics';
import { set_global_lib } from '@/lib';
import { register_logger } from '@/logger';
import { LocationService } from '@/mobile/services/LocationService';
import { startServer } from '../../example/server/server.ts';
import { get_server_time_offset, type Notice, watch } from './notifier_client';

/**
 * Hoisted because vi.mock is moved above the imports, and its factory needs this set by then.
 */
const come_back = vi.hoisted(() => new Set<(is_visible: boolean) => void>());
vi.mock('@/platform/visibility', () => ({
  on_visibility_change: (listener: () => void) => come_back.add(listener),
}));

/**
 * Reassigned when a test restarts the server; afterAll closes whichever is current by then.
 */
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
  // The watchers read this variable through a function, so a later subscription reports the
  // version of that moment and not the one from the start.
  let version = 0;
  watch(topic('known'), () => version, hear);
  watch(topic('new'), () => version, fail);
  watch(topic('new'), () => 0, hear);
  const write = () => server.write([book('known'), book('new')], 'test').known ?? 0;
  version = write();
  await expect.poll(() => heard).toEqual([topic('new').join('/')]);
  // The listener that throws is logged, and the next one on the same topic still hears the notice.
  expect(logged).toEqual(['somebody else']);

  // Emptied in place, because the listeners hold on to this very array.
  heard.length = 0;
  const { port } = new URL(server.url);
  await server.close();
  location.set_server_reachable(false);
  // The same port, so that the address the client already has leads to the new server.
  server = await startServer({ port: Number(port) });
  version = write();
  // The connection that is back tells that the server can be reached.
  await expect.poll(() => location.is_online()).toBe(true);
  await expect.poll(() => heard).toEqual([topic('new').join('/')]);
});

test('somebody with many things hears of each, until he wants to know no more', async () => {
  const heard: string[] = [];
  const follow = (at: number) => {
    const id = `1700000000000x${String(at).padStart(18, '0')}`;
    return watch(
      topic(id),
      () => 0,
      ({ topic: name }) => heard.push(name),
    );
  };
  const ends = Array.from({ length: 12_000 }, (_, at) => follow(at));
  const [first = '', last = ''] = [0, 11_999].map(
    (at) => `1700000000000x${String(at).padStart(18, '0')}`,
  );
  const write = () => server.write([book(first), book(last)], 'test');
  // Each try writes again, so a write that came before the subscriptions were ready does no harm.
  await expect.poll(() => write() && heard).toContain(topic(last).join('/'));
  // The last one stays. Its notice shows that the later write has come through, which gives the
  // silence about the first its meaning.
  for (const end of ends.slice(0, -1)) end();
  // What was on its way before they ended comes to nobody.
  heard.length = 0;
  await expect.poll(() => write() && heard).toContain(topic(last).join('/'));
  expect(heard).not.toContain(topic(first).join('/'));
});

/** All that the phone sends takes this way, on which connections end without a word. */
async function open_network() {
  const { port } = new URL(server.url);
  const opened = new Set<Socket>();
  const network = net.createServer((phone) => {
    const there = net.connect(Number(port));
    // Without a listener, an error on a socket would be thrown and end the test run.
    for (const end of [phone, there]) opened.add(end.on('error', () => {}));
    phone.pipe(there).pipe(phone);
  });
  await new Promise<void>((resolve) => network.listen(0, '127.0.0.1', resolve));
  const own_port = (network.address() as AddressInfo).port;
  set_global_lib({ location: new LocationService(`http://127.0.0.1:${own_port}`) } as never);
  return {
    opened,
    lose() {
      // The sockets stay open but carry nothing on, so neither side is told of an end.
      for (const end of opened) end.unpipe().pause();
    },
    close() {
      // The sockets go first, since a closing server waits for its open connections.
      for (const end of opened) end.destroy();
      network.close();
    },
  };
}

test.each([
  [
    'who comes back to the app',
    () => {
      vi.setSystemTime(Date.now() + 3_600_000);
      for (const tell of come_back) tell(true);
    },
  ],
  ['a screen that nobody touches', () => vi.advanceTimersByTime(121_000)],
])('%s hears what a dead connection has kept from him', async (name, later) => {
  const network = await open_network();
  const heard: Notice[] = [];
  // Only the clock and timeouts are faked, so the sockets go on working in real time.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  const let_pass = () => {
    later();
    vi.advanceTimersByTime(0);
  };
  let_pass();
  // The first pass makes the client connect by the new way. One connection counts as two sockets,
  // the phone's and the one to the server.
  await expect.poll(() => network.opened.size).toBe(2);
  watch(
    topic(name),
    () => 0,
    (notice) => heard.push(notice),
  );
  vi.advanceTimersByTime(0);
  network.lose();
  // Written while the connection is dead, so the notice can arrive only after the client has
  // connected again.
  server.write([book(name)], 'test');
  let_pass();
  await expect.poll(() => heard).toHaveLength(1);
  vi.useRealTimers();
  network.close();
});
