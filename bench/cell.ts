/** Measures one contestant in one row: prints milliseconds, or the contestant's own figure. */
import type { Bench } from './bench.ts';

const DURATION = 400;

const [module = '', title = '', name = ''] = process.argv.slice(2);
const { default: bench }: { default: Bench } = await import(/* @vite-ignore */ module);
const measured = await bench[title]?.[name]?.();
process.stdout.write(
  typeof measured === 'function' ? String(await fastest(measured)) : (measured?.figure ?? ''),
);

/** The others were disturbed, or ran before the engine had compiled the code. */
async function fastest(run: () => unknown): Promise<number> {
  let best = Number.POSITIVE_INFINITY;
  for (const start = performance.now(); performance.now() - start < DURATION; ) {
    const before = performance.now();
    await run();
    best = Math.min(best, performance.now() - before);
  }
  return best;
}
