import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { numbered } from './app/version_number.ts';
import { definition as elements } from './elements/definition.ts';
import { ship_app } from './server/runtime.ts';

/* `ship_apps.cjs` runs this: APP FILE FILE. Each file gets an app as everybody may know it, with its number. */

const [, , app = '', ...files] = process.argv;
const { definition } = await import(pathToFileURL(resolve(app)).href);

/** A text with other letters would take phones twice the room. */
const in_ascii = (text: string) =>
  text.replaceAll(
    /[^ -~]/g,
    (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );

for (const [at, own] of [definition, elements].entries()) {
  const file = files[at] as string;
  const json = in_ascii(JSON.stringify(await ship_app(numbered(own), '')));
  await mkdir(dirname(file), { recursive: true });
  // Engines read it faster as JSON than as code.
  await writeFile(file, `export const shipped = JSON.parse(${JSON.stringify(json)});\n`);
}
