/*
 * Runs the shipping script as a build would, in a process of its own, on a small app written to a
 * temporary folder, then reads back the first of the two files that it writes.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { number_of } from './app/version_number.ts';

test('builds take in an app with the number that its server knows, and without what only that may know', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'app-'));
  const [app = '', ...files] = ['app.mjs', 'shipped.json', 'elements.json'].map((name) =>
    join(folder, name),
  );
  const send = { id: 'send', type: 'SendEmail', properties: { to: 'hidden address' } };
  const definition = {
    _id: 'shop',
    app_version: 'live',
    last_change: 1,
    settings: {
      client_safe: { motto: 'Ünseen' },
      secure: { api_tokens: { a: { token: 'hidden token' } } },
    },
    api: { tell: { id: 'tell', type: 'APIEvent', properties: {}, actions: { 0: send } } },
  };
  writeFileSync(app, `export const definition = ${JSON.stringify(definition)};`);
  // The paths of Node and of the script are relative, so this has to run from the top folder.
  execFileSync('node_modules/.bin/node', ['example/ship_apps.ts', app, ...files]);
  const [json = ''] = files.map((file) => readFileSync(file, 'utf8'));
  // The recipient of the mail and the token both contain this word, so one search of the raw JSON
  // finds either, wherever it stands.
  expect(json).not.toContain('hidden');
  const { shipped } = JSON.parse(json);
  expect(shipped.appjson).toMatchObject({
    last_change: number_of(definition),
    settings: { client_safe: { motto: 'Ünseen' } },
  });
  rmSync(folder, { recursive: true });
});
