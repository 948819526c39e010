import solid from 'vite-plugin-solid';
import { defineConfig, type ViteUserConfig as UserConfig } from 'vitest/config';
import { solid_components } from './vite.config.ts';

const in_packages = (path: string) => new URL(`node_modules/${path}`, import.meta.url).pathname;

const in_tests = (file: string) => new URL(`test/${file}`, import.meta.url).pathname;

const extensions = ['.web.tsx', '.web.ts', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'];

const alias = {
  'react-native': 'react-native-web',
  // In Node the library would take itself for a server's, where nothing is followed.
  'solid-js/web': in_packages('solid-js/web/dist/web.js'),
  'solid-js/store': in_packages('solid-js/store/dist/store.js'),
  'solid-js': in_packages('solid-js/dist/solid.js'),
  '@react-native/assets-registry/registry': 'react-native-web/dist/modules/AssetRegistry',
  'react-native-svg': 'react-native-svg/lib/module/index.js',
  'expo-image': in_tests('expo_image.tsx'),
};
const resolve = { tsconfigPaths: true, extensions, alias };

/** Web pages may run on the older reactive core. What it does differently has tests of its own. */
const of_older_core = ['src/u/shared/async/legacy/**', 'src/db/client_db_legacy.test.ts'];
const of_newer_core = [
  'src/u/shared/async/{autorun,autoruns,dependency,enable_new_autorun,graph}.test.ts',
  'src/db/{readers,on_device}/*.test.ts',
];

const project = (
  name: string,
  tests: { include: string[]; exclude: string[] },
  own_resolve: UserConfig['resolve'] = resolve,
): UserConfig & { extends: false } => ({
  extends: false,
  define: { __DEV__: 'false' },
  // What draws is tested in the browser: here the components only have to load. Of the plugin's settings
  // none is taken, since they would have every package found as browsers find it.
  plugins: [{ ...solid({ include: solid_components, hot: false }), config: undefined }],
  resolve: own_resolve,
  test: {
    ...tests,
    name,
    environment: 'node',
    // Their modules find each other only through a bundler.
    server: {
      deps: { inline: [/react-native-(gesture-handler|reanimated|worklets|svg)/, /solid-?js/] },
    },
    // Only what hangs needs them, or reads a long text anew from each of its places.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 30_000 } },
  },
});

export default defineConfig({
  resolve,
  test: {
    projects: [
      project('newer core', {
        include: ['src/**/*.test.{ts,tsx}', 'example/**/*.test.ts'],
        exclude: of_older_core,
      }),
      project(
        'older core',
        {
          include: [
            'src/{client/workflow,core,db,external,lang/evaluation,services,u/shared/async,web/elements}/**/*.test.ts',
          ],
          exclude: of_newer_core,
        },
        {
          ...resolve,
          extensions: ['.page.ts', ...extensions],
          alias: [
            { find: /^.*\/enable_new_autorun$/, replacement: in_tests('older_core.ts') },
            ...Object.entries(alias).map(([find, replacement]) => ({ find, replacement })),
          ],
        },
      ),
    ],
  },
});
