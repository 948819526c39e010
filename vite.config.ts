import { readFile, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress } from 'node:zlib';
import { defineConfig, type Plugin } from 'vite';
import solid from 'vite-plugin-solid';
import { ship_apps } from './example/ship_apps.cjs';
import { late_parts } from './src/platform/late_parts.ts';

/** Beside the phone's libraries, what wraps them: a page that held one would hold them all. */
const PHONE_ONLY =
  /^(react|react-dom|react-native.*|expo.*|@expo|@react-n.*|@gorhom|@shopify|@sentry)$/;

/** A page draws with Solid. An import that would bring React into it ends the build. */
const without_react: Plugin = {
  name: 'without-react',
  enforce: 'pre',
  resolveId(request, importer) {
    if (!PHONE_ONLY.test(/^(@[^/]+|[^/]+)/.exec(request)?.[0] ?? '')) return null;
    throw new Error(`${importer} imports ${request}, which only phones have.`);
  },
};

/** As text, for it wraps what the build itself has made of each import. */
const late_imports: Plugin = {
  name: 'late-imports',
  generateBundle: {
    // The build first looks which style sheets belong to an import.
    order: 'post',
    handler(_, files) {
      for (const file of Object.values(files)) {
        if (file.type !== 'chunk') continue;
        file.code = file.code.replaceAll(
          /\bimport\((`\.\/[^`$]+\.js`)\)/g,
          'kestro_import($1,a=>import(a))',
        );
      }
    },
  },
};

/** Browsers take them in their smallest form. To make it takes longer than somebody should wait for a page. */
const packed: Plugin = {
  name: 'packed',
  async writeBundle({ dir = '' }, files) {
    const pack = async (name: string) => {
      const file = join(dir, name);
      await writeFile(`${file}.br`, await promisify(brotliCompress)(await readFile(file)));
    };
    await Promise.all(
      Object.keys(files)
        .filter((name) => /\.(js|css)$/.test(name))
        .map(pack),
    );
  },
};

const shipped_apps: Plugin = {
  name: 'shipped-apps',
  config: () => ({
    resolve: { alias: Array.from(ship_apps(), ([find, replacement]) => ({ find, replacement })) },
  }),
};

/** The files that hold Solid's components; all other `.tsx` files are React's. */
export const solid_components =
  /\/(src\/(web|editor)|core_elements\/(components|legacy)|example\/page|bench\/pages)\/.*\.tsx$/;

/** Comes as it was written, for whoever builds it. */
const solid_router = /\/@solidjs\/router\/.*\.jsx$/;

/** What every page loads. */
const tags = ['$initial' as const];

/** Few and large: of one host a browser loads six at once, and a seventh would keep the page waiting. */
const files = [
  // The first two run while the last is on its way.
  { name: 'libraries', test: /\/node_modules\/.*js$|\/src\/web\/(prelude|late_import)/, tags },
  { name: 'app', test: /\/example\/(?!page\/(main|index))/, tags },
  { name: 'web', tags },
];

const libraries = [
  { find: /^moment-timezone$/, replacement: resolve('src/web/date_library.ts') },
  // Without the six other generators that come with it.
  { find: /^seedrandom$/, replacement: 'seedrandom/seedrandom.js' },
];

/** Builds the web page. The phone's bundles are Metro's. */
export default defineConfig({
  root: 'example/page',
  base: '/web/',
  define: { __DEV__: 'false' },
  resolve: {
    tsconfigPaths: true,
    alias: libraries,
    // Of the reactive core a page chooses between two.
    extensions: ['.page.ts', '.web.tsx', '.web.ts', '.tsx', '.ts', '.mjs', '.js', '.json'],
  },
  plugins: [
    shipped_apps,
    without_react,
    late_imports,
    packed,
    late_parts(resolve('src/web/parts'), resolve('src/web/parts.ts')),
    solid({ include: [solid_components, solid_router], solid: { delegateEvents: false } }),
  ],
  build: {
    outDir: '../../dist/web',
    emptyOutDir: true,
    // Tells the server of web pages which files a page needs.
    manifest: 'files.json',
    chunkSizeWarningLimit: 4000,
    rolldownOptions: { output: { codeSplitting: { groups: files } } },
  },
});
