/// <reference types="vite/types/importMeta.d.ts" />
import { expect, test, vi } from 'vitest';

// Hoisted above the imports, so that both globals already exist when the element modules are
// evaluated.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';

/**
 * The files are taken as raw text and never run; the keys are paths relative to this folder.
 */
const sources = import.meta.glob<string>(
  [
    './**/*.{ts,tsx}',
    '../native/**/*.{ts,tsx}',
    '../core/core_elements/components/**/*.tsx',
    '!./**/*.test.{ts,tsx}',
  ],
  { query: '?raw', import: 'default', eager: true },
);

/** Stored with elements, though their types don't declare them. */
const undeclared = ['clock_type', 'order', 'reverse_scroll', 'zoom_disabled'];

const fields_of = (type: string) => Object.keys(registered_elements[type]?.field_names ?? {});
const all_fields = Object.keys(registered_elements).flatMap(fields_of);

/** Of the type that the file draws, which gives it its name; else of any. */
function fields_for(file: string): string[] {
  // The lazy group leaves an ending `Component` out of the name: both `elements/Text.tsx` and
  // `components/TextComponent.tsx` give `Text`. A file in a deeper folder doesn't match and is
  // held to the fields of all types.
  const [, type = ''] = /\/(?:elements|components)\/(\w+?)(?:Component)?\.tsx$/.exec(file) ?? [];
  return Object.hasOwn(registered_elements, type) ? fields_of(type) : all_fields;
}

test('what a look or a component reads of an element is a field of its type', () => {
  const read = Object.entries(sources).flatMap(([file, source]) =>
    Array.from(
      source.matchAll(/\b(?:read|evaluate_property)\(\s*instance,\s*'(\w+)'/g),
      (call) => ({
        file,
        name: `${call[1]}`,
      }),
    ),
  );
  // Proves that the pattern still finds calls: with no matches, the check below would pass on an
  // empty list.
  expect(read).toContainEqual({ file: './elements/Text.tsx', name: 'font_family' });
  expect(
    read.filter(({ file, name }) => ![...fields_for(file), ...undeclared].includes(name)),
  ).toEqual([]);
});
