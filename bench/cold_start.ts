/**
 * The way from the first line of code to the first drawn view, in a browser that starts anew each
 * time, and how long a tap may have to wait after that: `npm run bench:start`. A browser with a
 * debugger takes a tenth of a second for each error that is thrown, so none is attached, and the page
 * reports by itself.
 */
import { execFile } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { built_file } from '../example/server/pages/built_files.ts';
import { chromium } from '../test/chromium.ts';
import { in_turn, load, median } from './work.ts';

const RUNS = 9;
const MEGABYTES = 5;
const LIMIT_MS = 30000;

interface Report {
  /** Milliseconds from the first line to each step. */
  steps: Record<string, number>;
  /** The longest piece of work after the first view, in milliseconds. */
  longest_piece: number;
  modules: { known: number; run: number };
}

/** Runs in the page before the first line of the app. */
function prepare(count_modules: boolean): void {
  const modules = { known: 0, run: 0 };
  if (count_modules) {
    type Define = (module: (...args: unknown[]) => void, ...more: unknown[]) => void;
    let define: Define | undefined;
    const counting: Define = (module, ...more) => {
      modules.known += 1;
      const counted = (...args: unknown[]) => {
        modules.run += 1;
        module(...args);
      };
      define?.(counted, ...more);
    };
    Object.defineProperty(globalThis, '__d', {
      get: () => define && counting,
      set: (given: Define) => {
        define = given;
      },
    });
  }
  new PerformanceObserver((list, observer) => {
    if (!list.getEntriesByName('first view').length) return;
    observer.disconnect();
    const first_line = __BUNDLE_START_TIME__ - performance.timeOrigin;
    const marks = performance.getEntriesByType('mark');
    const steps = Object.fromEntries(
      marks.map(({ name, startTime }) => [name, startTime - first_line]),
    );
    const EVERY = 4;
    const LOOKS = 300;
    let looks = 0;
    let longest_piece = 0;
    let last = performance.now();
    const timer = setInterval(() => {
      const now = performance.now();
      longest_piece = Math.max(longest_piece, now - last - EVERY);
      last = now;
      if (++looks < LOOKS) return;
      clearInterval(timer);
      const body = JSON.stringify({ steps, longest_piece, modules });
      void fetch('/report', { method: 'POST', body });
    }, EVERY);
  }).observe({ type: 'mark' });
}

let app_data: object;
let count_modules = false;
let receive: (report: Report) => void;

const server = createServer(async (request, response) => {
  const path = request.url ?? '/';
  if (request.method === 'POST') {
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk);
    response.end('{}');
    if (path === '/report') receive(JSON.parse(Buffer.concat(chunks).toString()));
    return;
  }
  const name = path === '/' ? '/index.html' : path;
  const file = await built_file(name, new Request('http://localhost'));
  response.writeHead(file?.status ?? 404, Object.fromEntries(file?.headers ?? []));
  if (path !== '/') {
    response.end(file && Buffer.from(await file.arrayBuffer()));
    return;
  }
  const properties = JSON.stringify({
    originallyBundledAppData: app_data,
    originallyBundledMetadata: { timestamp: 1 },
    runtimeVersion: '1',
  }).replace(/</g, '\\u003c');
  const scripts = `<script>example_start_properties = ${properties}</script>
    <script>(${prepare})(${count_modules})</script>`;
  response.end((await file?.text())?.replace('<body>', () => `<body>${scripts}`));
});
await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;

async function start(data: object, counts = false): Promise<Report> {
  app_data = { ...data, base_url: url };
  count_modules = counts;
  const profile = mkdtempSync(join(tmpdir(), 'cold-start-'));
  let too_late: ReturnType<typeof setTimeout> | undefined;
  const reported = new Promise<Report>((resolve, reject) => {
    receive = resolve;
    too_late = setTimeout(reject, LIMIT_MS, new Error('The app does not open'));
  });
  const options = [
    '--headless=new',
    '--no-sandbox',
    '--no-first-run',
    `--user-data-dir=${profile}`,
  ];
  const browser = execFile(chromium() ?? 'chromium', [...options, url]);
  const exited = new Promise((resolve) => browser.once('exit', resolve));
  try {
    return await reported;
  } finally {
    clearTimeout(too_late);
    browser.kill();
    await exited;
    rmSync(profile, { recursive: true, force: true, maxRetries: 10, retryDelay: 50 });
  }
}

const { ship } = await load<typeof import('../example/app/ship.ts')>('./example/app/ship.ts');
const { definition } = await load<typeof import('../example/app/definition.ts')>(
  './example/app/definition.ts',
);
const { generate } = await load<typeof import('../example/generate.ts')>('./example/generate.ts');

const apps = Object.entries({
  'example app': ship(definition),
  [`${MEGABYTES} MB`]: ship(generate(MEGABYTES)),
});
const table: Record<string, Record<string, number | string>> = {};
const reports = await in_turn(
  RUNS,
  apps.map(
    ([, data]) =>
      () =>
        start(data),
  ),
);
for (const [index, [name, data]] of apps.entries()) {
  const of_app = reports[index] ?? [];
  for (const step of Object.keys(of_app[0]?.steps ?? {})) {
    const time = median(of_app.map(({ steps }) => steps[step] ?? Number.NaN));
    table[step] = { ...table[step], [name]: Math.round(time) };
  }
  const longest = median(of_app.map(({ longest_piece }) => longest_piece));
  table['longest piece after it'] = {
    ...table['longest piece after it'],
    [name]: longest.toFixed(1),
  };
  const { run, known } = (await start(data, true)).modules;
  table['modules run'] = { ...table['modules run'], [name]: run };
  table['of all modules'] = { ...table['of all modules'], [name]: known };
}
console.table(table);
server.close();
