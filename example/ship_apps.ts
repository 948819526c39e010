import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { numbered } from './app/version_number.ts';
import { definition as elements } from './elements/definition.ts';
import { ship_app } from './server/runtime.ts';

/* `ship_apps.cjs` runs this: APP FILE FILE. Each file gets an app as everybody may know it, with its number. */

const [, , source = '', ...files] = process.argv;
const { definition } = await import(pathToFileURL(resolve(source)).href);

for (const [at, own] of [definition, elements].entries()) {
  const file = files[at] as string;
  const app = numbered(own);
  const shipped = await ship_app(app, '');
  // Servers look for the number in a page's scripts, where code may write it otherwise.
  const number = String(app.last_change);
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, JSON.stringify({ number, shipped }));
}
