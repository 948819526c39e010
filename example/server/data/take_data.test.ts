/*
 * Checks with a second process that one server at a time holds a data file and that the next can
 * open it even after the first was killed. The child opens the store and reports; the test is
 * refused at once, ends the child, then opens the store itself.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { open_store } from './store.ts';
import { take_data } from './take_data.ts';

const folder = mkdtempSync(join(tmpdir(), 'taken-'));
const file = join(folder, 'things.sqlite');

/** Told to end, it writes for the last time and is killed. */
const other_server = `
  const { open_store } = await import(${JSON.stringify(join(import.meta.dirname, 'store.ts'))});
  const store = open_store(${JSON.stringify(file)});
  process.on('SIGTERM', () => setTimeout(() => {
    store.write([{ id: 'last', type: 'custom.note', changes: {} }]);
    process.kill(process.pid, 'SIGKILL');
  }, 500));
  process.stdin.resume();
  process.stdout.write('open');
`;
const other = spawn(process.execPath, ['--input-type=module', '-e', other_server], {
  stdio: ['pipe', 'pipe', 'inherit'],
});
afterAll(() => {
  other.kill('SIGKILL');
  rmSync(folder, { recursive: true });
});

test('one server at a time has the data; the next one waits for it, however it ends', async () => {
  await once(other.stdout, 'data');
  expect(() => take_data(file, 0)).toThrow(`Another server has the data in ${file}`);
  // The child writes 'last' only 500 ms after this SIGTERM, so finding it below shows that
  // open_store has waited.
  other.kill();
  const store = open_store(file);
  expect(store.thing('live', 'last')).toBeDefined();
  store.close();
});
