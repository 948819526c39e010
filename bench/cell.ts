/** Measures one cell of the table: the module of a file, the row's title and the contestant. */
import type { Bench } from './bench.ts';

const WARM_UP = 300;
const MEASURE = 1000;

const [module = '', title = '', name = ''] = process.argv.slice(2);
const { default: bench }: { default: Bench } = await import(/* @vite-ignore */ module);
const measured = await bench[title]?.[name]?.();
if (typeof measured === 'function') process.stdout.write(format(await fastest(measured)));
else process.stdout.write(measured?.figure ?? '');

/** Milliseconds of the fastest run: the others were disturbed. */
async function fastest(run: () => unknown): Promise<number> {
  let best = Number.POSITIVE_INFINITY;
  const start = performance.now();
  while (performance.now() - start < WARM_UP + MEASURE) {
    const before = performance.now();
    await run();
    const after = performance.now();
    if (after - start > WARM_UP) best = Math.min(best, after - before);
  }
  return best;
}

function format(milliseconds: number): string {
  return milliseconds < 1
    ? `${(milliseconds * 1000).toPrecision(3)} µs`
    : `${milliseconds.toPrecision(3)} ms`;
}
