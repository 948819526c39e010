import { mkdtempSync, rmSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { open_store, type Thing } from '../example/server/data/store.ts';
import { type RunningServer, startServer } from '../example/server/server.ts';
import { open_on_phone, type Phone } from './phone.ts';
import type { Device } from './phone_device.ts';
import { serve } from './views.ts';

/** Phones that run the app, and a server that may end and start again: its address and its data stay. */
export async function open_game(app: Parameters<typeof serve>[1]) {
  const bundle = await readFile('dist/android.js', 'utf8');
  const folder = mkdtempSync(join(tmpdir(), 'game-'));
  const store = join(folder, 'things.sqlite');
  let server: RunningServer = await startServer({ store });
  const port = Number(new URL(server.url).port);
  const properties = {
    originallyBundledAppData: serve(server, app),
    originallyBundledMetadata: { timestamp: 1 },
    runtimeVersion: '1',
  };
  return {
    get server(): RunningServer {
      return server;
    },
    open_phone: (device: Device): Phone => open_on_phone(bundle, properties, device),
    async restart_server(): Promise<void> {
      await server.close();
      server = await startServer({ store, port });
    },
    /** Gives the things of the type that the server has in the end. */
    async end(type: string): Promise<Thing[]> {
      await server.close();
      const last_store = open_store(store);
      const things = [...last_store.things('live', type)];
      last_store.close();
      rmSync(folder, { recursive: true });
      return things;
    },
  };
}
