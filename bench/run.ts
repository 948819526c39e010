/**
 * Runs every `*.bench.ts` of this folder, or those whose names hold the first argument, and prints
 * one table. Each contestant is measured in processes of its own, so that none warms up another's
 * code, and in turn with the others, so that a busy machine is unfair to all of them alike.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'vite';
import config from '../vitest.config.ts';
import type { Bench } from './bench.ts';

const ROUNDS = 3;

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
      rollupOptions: {
        input: ['cell.ts', ...files].map((name) => join(folder, name)),
        output: { entryFileNames: '[name].mjs' },
      },
    },
  });

  const rows = [['', 'kestro', 'others']];
  for (const file of files) {
    const module = join(output, file.replace(/\.ts$/, '.mjs'));
    const { default: bench }: { default: Bench } = await import(pathToFileURL(module).href);
    for (const [title, contestants] of Object.entries(bench)) {
      rows.push([title, ...compare(module, title, Object.keys(contestants))]);
      process.stderr.write('.');
    }
  }
  process.stderr.write('\n');
  print(rows);
} finally {
  rmSync(output, { recursive: true });
}

/** Our own figure, and those of the others behind their names. */
function compare(module: string, title: string, names: string[]): [own: string, others: string] {
  const best = new Map<string, string>();
  for (let round = 0; round < ROUNDS; round++) {
    for (const name of names) {
      const cell = ['--expose-gc', join(output, 'cell.mjs'), module, title, name];
      const figure = execFileSync(process.execPath, cell, { encoding: 'utf8' });
      const before = best.get(name);
      if (before === undefined || Number(figure) < Number(before)) best.set(name, figure);
    }
  }
  const [own = '', ...others] = names.map((name) => format(best.get(name) ?? ''));
  return [own, others.map((figure, at) => `${names[at + 1]} ${figure}`).join(', ')];
}

/** A number is a time in milliseconds. */
function format(figure: string): string {
  const time = Number(figure);
  if (Number.isNaN(time)) return figure;
  const [amount, unit] = time < 1 ? [time * 1000, 'µs'] : [time, 'ms'];
  return `${amount < 100 ? amount.toPrecision(3) : Math.round(amount)} ${unit}`;
}

function print([head = [], ...rows]: string[][]): void {
  const widths = head.map((_, at) =>
    Math.max(...[head, ...rows].map((row) => row[at]?.length ?? 0)),
  );
  const lines = [head, widths.map((width) => '-'.repeat(width)), ...rows].map((row) =>
    row.map((text, at) => text.padEnd(widths[at] ?? 0)).join(' | '),
  );
  console.log(lines.map((line) => `| ${line} |`).join('\n'));
}
