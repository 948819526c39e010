/*
 * Puts a small script among the built files, asks built_file for it with different accept-encoding
 * headers, and unpacks each reply to compare it with the source.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { brotliDecompressSync, gunzipSync } from 'node:zlib';
import { afterAll, expect, test } from 'vitest';
import { built_file } from './built_files.ts';

const folder = new URL('../../../dist/web/assets/', import.meta.url);
const script = 'const words = "';
/**
 * The process id keeps runs side by side from deleting each other's file.
 */
const name = `test-${process.pid}.js`;
mkdirSync(folder, { recursive: true });
writeFileSync(new URL(name, folder), script);
afterAll(() => rmSync(new URL(name, folder)));

test.each([
  ['gzip, deflate, br, zstd', 'br', brotliDecompressSync],
  ['gzip;q=1.0', 'gzip', gunzipSync],
  ['', null, (content: Buffer) => content],
])('a browser that takes "%s" gets a file in that form, to keep', async (taken, form, unpack) => {
  const headers = { 'accept-encoding': taken };
  // Only paths such as /web/assets/ are packed and marked immutable; others get no-cache.
  const reply = await built_file(
    `/web/assets/${name}`,
    new Request('http://any.test', { headers }),
  );
  expect(reply?.headers.get('content-encoding')).toBe(form);
  expect(reply?.headers.get('cache-control')).toContain('immutable');
  // No fetch is involved that would unpack the body, so these bytes are still in the packed form.
  const content = Buffer.from(await (reply as Response).arrayBuffer());
  expect(unpack(content).toString()).toBe(script);
});
