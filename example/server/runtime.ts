import { createRequire } from 'node:module';
import { join } from 'node:path';
import { createContext, Script } from 'node:vm';
import { get_or_make } from '../../src/u/shared/get_or_make.ts';
import type { Definition } from '../app/ship.ts';
import type { AppForms, AppRuntime, OpenApp, ShipApp, Wire } from './runtime/host.ts';
import { Turns } from './turns.ts';

/** What the runtime finds in the world that it runs in: a server's, without a window. */
const world = () => ({
  console,
  crypto,
  performance,
  structuredClone,
  queueMicrotask,
  AbortController,
  setTimeout,
  clearTimeout,
  setInterval,
  clearInterval,
  TextDecoder,
  TextEncoder,
  URL,
  URLSearchParams,
  fetch,
  Blob,
  FormData,
  Headers,
  Request,
  Response,
  ReadableStream,
  Buffer,
});

const entry = join(import.meta.dirname, 'runtime/index.ts');
const checker = join(import.meta.dirname, '../page/editor/app_issues.ts');

interface Runtime {
  open: OpenApp;
  app_data: ShipApp;
  forms: AppForms;
}

const built = new Map<string, Promise<Script>>();
let for_shipping: Promise<Runtime> | undefined;

/**
 * The runtime's own code evaluates what the server's share of a workflow reads. It gets a world of
 * its own, since a test may run a phone in the same process: the two share no globals.
 */
export async function open_runtime(
  definition: Definition,
  services: string[] = [],
  storage?: Wire,
): Promise<AppRuntime> {
  const app = (await new_runtime(services)).open(JSON.stringify(definition), storage);
  return { ...app, run: in_own_turn(app.run), run_planned: in_own_turn(app.run_planned) };
}

/** Runs that begin in one moment would do their steps by turns: each would find the last seat free, then take it. */
const in_own_turn =
  <Args extends unknown[]>(run: (...args: Args) => Promise<string>) =>
  async (...args: Args): Promise<string> => {
    await new Turns().next();
    return run(...args);
  };

/** The definition as editors have it, and the way back. */
export async function app_forms() {
  for_shipping ??= new_runtime();
  const { stored, readable } = (await for_shipping).forms;
  return {
    stored: (definition: Definition): unknown => JSON.parse(stored(JSON.stringify(definition))),
    readable: (value: unknown): Definition => JSON.parse(readable(JSON.stringify(value))),
  };
}

/** The app data that phones run. */
export async function ship_app(definition: Definition, base_url: string): Promise<object> {
  for_shipping ??= new_runtime();
  return JSON.parse((await for_shipping).app_data(JSON.stringify(definition), base_url));
}

/** What the editor's issue checker finds wrong with an app, line by line. */
export async function issues_of(definition: Definition): Promise<string[]> {
  const script = await build_runtime(checker);
  const { app_issues } = run_in<typeof import('../page/editor/app_issues.ts')>(script, {
    kestro_bundle_name: 'edit',
  });
  return app_issues(definition);
}

async function new_runtime(services: string[] = []): Promise<Runtime> {
  return run_in(await get_or_make(built, services.join(), () => build_runtime(entry, services)));
}

function run_in<Exports>(script: Script, more: object = {}): Exports {
  const module = { exports: {} as Exports };
  const run = script.runInContext(createContext({ ...world(), ...more }));
  run(module.exports, createRequire(import.meta.url), module);
  return module.exports;
}

async function build_runtime(input: string, services: string[] = []): Promise<Script> {
  const { build } = await import('vite');
  const result = await build({
    configFile: false,
    logLevel: 'error',
    resolve: {
      tsconfigPaths: true,
      extensions: ['.web.ts', '.web.tsx', '.ts', '.tsx', '.mjs', '.js', '.json'],
    },
    define: { __DEV__: 'false', 'process.env.NODE_ENV': '"production"' },
    ssr: { noExternal: true },
    plugins: [
      {
        name: 'with services',
        transform: (code, id) =>
          id === entry ? [...services.map((path) => `import '${path}';`), code].join('\n') : null,
      },
    ],
    build: {
      ssr: true,
      write: false,
      minify: false,
      rolldownOptions: {
        input,
        output: { format: 'cjs', codeSplitting: false },
      },
    },
  });
  const [{ output }] = [result].flat() as unknown as [{ output: [{ code: string }] }];
  return new Script(`(function (exports, require, module) {${output[0].code}\n})`, {
    filename: 'runtime.cjs',
  });
}
