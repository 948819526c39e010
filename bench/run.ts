/**
 * Runs every `*.bench.ts` of this folder, or those whose names hold the first argument, and prints
 * one table. Each cell is measured in a process of its own, so that none warms up another's code.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'vite';
import config from '../vitest.config.ts';
import type { Bench } from './bench.ts';

const folder = import.meta.dirname;
const wanted = process.argv[2] ?? '';
const files = readdirSync(folder).filter(
  (name) => name.endsWith('.bench.ts') && name.includes(wanted),
);
const output = mkdtempSync(join(tmpdir(), 'bench-'));

try {
  await build({
    configFile: false,
    logLevel: 'error',
    resolve: config.resolve,
    define: { 'process.env.NODE_ENV': '"production"' },
    ssr: { noExternal: true },
    build: {
      ssr: true,
      outDir: output,
      minify: false,
      rollupOptions: {
        input: ['cell.ts', ...files].map((name) => join(folder, name)),
        output: { entryFileNames: '[name].mjs' },
      },
    },
  });

  const rows: Record<string, Record<string, string>> = {};
  for (const file of files) {
    const module = join(output, file.replace(/\.ts$/, '.mjs'));
    const { default: bench }: { default: Bench } = await import(pathToFileURL(module).href);
    for (const [title, contestants] of Object.entries(bench)) {
      rows[title] = {};
      for (const name of Object.keys(contestants)) {
        const cell = [join(output, 'cell.mjs'), module, title, name];
        rows[title][name] = execFileSync(process.execPath, ['--expose-gc', ...cell], {
          encoding: 'utf8',
          stdio: ['ignore', 'pipe', 'inherit'],
        });
      }
      process.stderr.write('.');
    }
  }
  process.stderr.write('\n');
  print(rows);
} finally {
  rmSync(output, { recursive: true });
}

function print(rows: Record<string, Record<string, string>>): void {
  const names = [...new Set(Object.values(rows).flatMap(Object.keys))];
  const lines = [
    ['', ...names],
    ...Object.entries(rows).map(([title, cells]) => [
      title,
      ...names.map((name) => cells[name] ?? ''),
    ]),
  ];
  const widths = ['', ...names].map((_, at) =>
    Math.max(...lines.map((line) => line[at]?.length ?? 0)),
  );
  const write = (line: string[]) =>
    console.log(
      `| ${line.map((cell, at) => (at ? cell.padStart(widths[at] ?? 0) : cell.padEnd(widths[0] ?? 0))).join(' | ')} |`,
    );
  lines.forEach((line, at) => {
    write(line);
    if (at === 0)
      write(
        widths.map((width, column) => '-'.repeat(width - (column ? 1 : 0)) + (column ? ':' : '')),
      );
  });
}
