/// <reference types="vite/types/importMeta.d.ts" />
import { existsSync, readFileSync } from 'node:fs';
import { posix } from 'node:path';
import { parseSync } from 'vite';
import { expect, test } from 'vitest';

const LIST = 'src/floors.txt';

// Naming the modules this way, though none is loaded, makes `vitest --changed` run this file for each.
const FILES = Object.keys(
  import.meta.glob(['./**/*.{ts,tsx}', '!./**/*.test.{ts,tsx}', '!./**/*.d.ts']),
).map((path) => path.slice('./'.length));
/**
 * Twins for one platform count as the module they stand in for: `db/x.page.ts` and `db/x.ts` both
 * give `db/x`.
 */
const module_of = (file: string) => file.replace(/(\.(web|page))?\.tsx?$/, '');
const MODULES = new Set(FILES.map(module_of));

/** The longest name that fits a module holds, so the long ones come first. */
const FLOORS = read_floors();

function read_floors() {
  const floors: { name: string; floor: number }[] = [];
  for (const line of readFileSync(LIST, 'utf8').split('\n')) {
    if (line.startsWith('#')) continue;
    // One digit at the start of a line sets the floor for the names after it, and a line without a
    // digit goes on with the floor above. So `2 db/ core/` followed by `lang/` puts all three on
    // floor 2. This relies on the order of the file, which is why sorting waits until the end.
    const floor = /^\d/.exec(line)?.[0] ?? floors.at(-1)?.floor;
    const names = line.replace(/^\d/, '').trim().split(/\s+/).filter(Boolean);
    floors.push(...names.map((name) => ({ name, floor: Number(floor) })));
  }
  return floors.sort((a, b) => b.name.length - a.name.length);
}

/**
 * A name that ends in `/` or `*` covers whatever begins with it, and any other name must match in
 * full. With `db/` on 2 and `db/client_*` on 4, `db/client_db` gets 4, as the longer name is tried
 * first.
 */
const floor_of = (module: string) =>
  FLOORS.find(({ name }) =>
    /[/*]$/.test(name) ? module.startsWith(name.replace('*', '')) : module === name,
  )?.floor;

/** What the file needs once it runs, whichever way it asks for it. */
function value_imports(file: string, source: string) {
  const { staticImports, staticExports, dynamicImports } = parseSync(file, source).module;
  const is_value = ({ isType }: { isType: boolean }) => !isType;
  // An import without entries, like `import '../mobile/setup.ts'`, runs the module and so counts.
  // Exports of the file's own names have no request and drop out. For a dynamic import the parser
  // gives a position in the source, quotes included, hence the slice by one character at each end.
  return new Set([
    ...staticImports
      .filter(({ entries }) => !entries.length || entries.some(is_value))
      .map(({ moduleRequest }) => moduleRequest.value),
    ...staticExports
      .flatMap(({ entries }) => entries.filter(is_value))
      .flatMap(({ moduleRequest }) => moduleRequest?.value ?? []),
    ...dynamicImports.map(({ moduleRequest }) =>
      source.slice(moduleRequest.start + 1, moduleRequest.end - 1),
    ),
  ]);
}

function needs_react_native(request: string) {
  const name = /^(@[^/]+\/)?[^/]+/.exec(request)?.[0];
  const manifest = `node_modules/${name}/package.json`;
  // Without a manifest there, as for `node:fs`, the request counts as free of React Native.
  if (name === 'react-native' || !existsSync(manifest)) return name === 'react-native';
  const { peerDependencies = {} } = JSON.parse(readFileSync(manifest, 'utf8'));
  return 'react-native' in peerDependencies || 'expo' in peerDependencies;
}

/** What both reactive cores share, and what chooses between them. */
const CORE = 'u/shared/async/';
const OF_BOTH_CORES =
  /^(autorun|autorun_cache|dependency|enable_new_autorun|fiber_\w+|k_async|k_fiber|keys|reactive_state)$/;
/**
 * Files of the core itself and the listed ones in `db/` may reach the parts that belong to a
 * single core.
 */
const reaches_past = (file: string, module: string) =>
  module.startsWith(CORE) &&
  !OF_BOTH_CORES.test(module.slice(CORE.length)) &&
  !file.startsWith(CORE) &&
  !/^db\/(client_db_|readers\/)/.test(file);

/** The phone never loads what is of the older core: only the `.page` twins do, which the web build finds. */
const is_older = (module: string) => /_legacy$|async\/legacy\//.test(module);
const loads_older = (file: string, module: string) =>
  is_older(module) && !is_older(module_of(file)) && !file.endsWith('.page.ts');

/**
 * A test can hand over `source` for a file that needn't exist. Each request yields one complaint
 * at most, since the first rule it breaks returns.
 */
function complaints(file: string, source = readFileSync(`src/${file}`, 'utf8')) {
  const floor = floor_of(module_of(file));
  if (floor === undefined) {
    return [`src/${file} has no floor: add it, or its folder, to ${LIST}.`];
  }
  return [...value_imports(file, source)].flatMap((request) => {
    // Neither `@/` nor a dot in front means a package, which has no floor; what matters then is
    // whether it needs React Native.
    if (!/^(@\/|\.)/.test(request)) {
      return needs_react_native(request) && !/^(mobile|native|platform)\//.test(file)
        ? `src/${file} imports ${request}, which needs React Native: only mobile/, native/ and platform/ may. Put what you need of it into a small module in platform/.`
        : [];
    }
    // Brings both spellings to one form: `./client_db_legacy` in `db/client_db.ts` and
    // `@/db/client_db_legacy` both give `db/client_db_legacy`.
    const path = module_of(
      request.startsWith('@/') ? request.slice(2) : posix.join(posix.dirname(file), request),
    );
    if (loads_older(file, path)) {
      return `src/${file} imports ${request}, which would bring the older reactive core to the phone. Only its own files and the .page twins may.`;
    }
    if (reaches_past(file, path)) {
      return `src/${file} imports ${request}, which belongs to one of the two reactive cores: a web page may run on the other. Ask ${CORE}autorun, k_async, dependency or reactive_state.`;
    }
    // A path that is no module is taken for a folder, whose `index` then counts.
    const other = floor_of(MODULES.has(path) ? path : `${path}/index`);
    return other !== undefined && other > floor
      ? `src/${file} (floor ${floor}) imports ${request} (floor ${other}). Import its types alone, ask for it through a registry or Lib() when called, or move one of the two; docs/architecture.md tells how.`
      : [];
  });
}

test('every file imports from its own floor or from below', () => {
  expect(FILES.flatMap((file) => complaints(file))).toEqual([]);
});

// Each row must break exactly one rule. The row with empty source has no imports at all and fails
// because its folder has no floor.
test.each([
  ['db/db.ts', "import { RootView } from '@/mobile/RootView'"],
  ['db/db.ts', "import '../mobile/setup.ts'"],
  ['lang/appquery.ts', "export * from '@/lang/evaluation/element_eval'"],
  ['lang/lang.ts', "const later = () => import('@/mobile/App')"],
  ['core/core_events.ts', "import { Gesture } from 'react-native-gesture-handler'"],
  ['core/core_events.ts', "export { openURL } from 'expo-linking'"],
  ['new_room/first.ts', ''],
  ['lang/lang.ts', "import { Computation } from '@/u/shared/async/computation'"],
  ['db/client_db.ts', "export * from './client_db_legacy'"],
])('%s may not say %s', (file, source) => {
  expect(complaints(file, source)).toHaveLength(1);
});

test.each([
  ['db/db.ts', "import type { App } from '@/mobile/App'; export type * from '@/mobile/App'"],
  ['mobile/App.tsx', "import { View } from 'react-native'; import { db } from '@/db/db'"],
])('%s may say %s', (file, source) => {
  expect(complaints(file, source)).toEqual([]);
});
