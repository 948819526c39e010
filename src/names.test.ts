/// <reference types="vite/types/importMeta.d.ts" />
import '@/mobile/prelude';
import { readFileSync } from 'node:fs';
import { parseSync } from 'vite';
import { expect, test } from 'vitest';
import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import { load_custom } from '@/core/core_elements/load_custom';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';
import { translation_data } from '../example/app/texts';
import { editor_host } from '../test/editor_host';
import { open_world } from '../test/world';

/* Names that one file writes as a text and another one answers to: no compiler compares them. */

const FILES = Object.keys(
  import.meta.glob(['./**/*.{ts,tsx}', '!./**/*.test.{ts,tsx}', '!./**/*.d.ts']),
).map((path) => path.slice('./'.length));
const read = (file: string) => readFileSync(`src/${file}`, 'utf8');

/**
 * Parses the source instead of importing it, so none of the module's own code runs. Exports of
 * types are dropped, an export without a name, such as the default one, counts by its kind, and
 * sorting makes the order within the file irrelevant.
 */
const exports_of = (file: string) =>
  parseSync(file, read(file))
    .module.staticExports.flatMap(({ entries }) => entries)
    .flatMap(({ isType, exportName }) => (isType ? [] : (exportName.name ?? exportName.kind)))
    .sort();

/**
 * For `platform/alert.web.ts` the module is `platform/alert`, which finds `platform/alert.ts`. A
 * web file with no plain file beside it gives no pair and isn't compared.
 */
const pairs = FILES.flatMap((twin) => {
  const module = /(.*)\.web\.tsx?$/.exec(twin)?.[1];
  const file = FILES.find((one) => one === `${module}.ts` || one === `${module}.tsx`);
  return file ? [[file, twin] as const] : [];
});

test.each(pairs)('what %s exports, %s does, too', (file, twin) => {
  expect(exports_of(twin)).toEqual(exports_of(file));
});

const types = Object.entries(registered_elements);
const fields_of = (type: string) => Object.keys(own(registered_elements, type)?.field_names ?? {});
test('phones know how to draw each of their types', () => {
  // Loaded, the components would want a screen.
  const drawn = read('mobile/registerElements.ts').matchAll(/^ {2}(\w+): \(/gm);
  // Only keys indented by two spaces and followed by `: (` are found; an entry laid out in another
  // way would be reported below as missing.
  const names = new Set([...drawn].map(([, type]) => type));
  // Lists draw these themselves.
  const are_parts = /^(SectionHeader|\w+ListItem)$/;
  const missing = types.filter(
    ([type, { supported_platforms }]) =>
      /^(mobile|both)$/.test(supported_platforms ?? '') &&
      !names.has(type) &&
      !are_parts.test(type),
  );
  // What a reusable element holds is drawn where one is placed.
  expect(missing.map(([type]) => type)).toEqual(['CustomDefinition']);
});

test('every text that is asked for by its name has words', () => {
  const { en_us } = translation_data;
  // Finds only calls whose two names are written out in single quotes; names put together at run
  // time go unchecked.
  const asked = FILES.flatMap((file) => [
    ...read(file).matchAll(/get_text\('(\w+)', '(\w+)'/g),
  ]).map(([, section = '', key = '']) => [section, key] as const);
  // If the pattern stopped matching the calls, the list would be empty and the last check would
  // pass without testing anything.
  expect(asked.length).toBeGreaterThan(5);
  // An empty text counts as missing, just like an unknown key.
  const words = ([section, key]: readonly [string, string]) =>
    own(own(en_us, section) as Record<string, unknown> | undefined, key);
  expect(asked.filter((names) => !words(names))).toEqual([]);
});

test('every row of a panel writes a field that the type has', () => {
  // One element of each type, with the type as its id, so that the loop below can fetch it by
  // type.
  const elements = Object.fromEntries(
    types.map(([type]) => [type, { id: type, name: type, type }]),
  );
  const properties = { responsive_version: 1, container_layout: 'row' };
  const view = {
    id: 'view',
    name: 'view',
    type: 'Page',
    is_mobile_view: true,
    properties,
    elements,
  };
  open_world({
    lib: { ...editor_host().lib, appname: () => 'shop', load_custom },
    definitions: Object.fromEntries(types.map(([name, type]) => [`Element:${name}`, type])),
    app: { mobile_views: { view } },
  });
  // Rows of these names are let through for every type, whether or not it has such a field.
  const labels = /^(information|margin_label|disabled_margin_top)$/;
  const unknown = types.flatMap(([type]) => {
    const element = or_throw().app().element(type) as GenericElement;
    const rows = element.fields().map(({ name }) => name);
    const known = fields_of(type);
    return rows
      .filter((name) => !known.includes(name) && !labels.test(name))
      .map((name) => `${type}: ${name}`);
  });
  // Compares the whole list, in the order of the registered types: a new stray row fails the test,
  // and so does an exception that no longer occurs.
  expect(unknown).toEqual([
    // Stored, but no fields.
    'VerticalList: data_source',
    'SectionList: data_source',
    'CustomDefinition: parameters',
  ]);
});
