/*
 * Bundles the hand-written page into one script that a page can load with a plain script tag.
 */
import { build } from 'vite';
import solid from 'vite-plugin-solid';

export const BY_HAND = 'dist/page_by_hand.js';

/** Builds what benchmarks compare web pages with. */
export async function build_by_hand(): Promise<void> {
  await build({
    configFile: false,
    plugins: [solid({ solid: { delegateEvents: false } })],
    root: '.',
    logLevel: 'error',
    publicDir: false,
    build: {
      outDir: 'dist',
      emptyOutDir: false,
      lib: {
        entry: 'bench/pages/by_hand.tsx',
        formats: ['iife'],
        name: 'by_hand',
        // Together with outDir, this name must match BY_HAND, which the benchmarks load.
        fileName: () => 'page_by_hand.js',
      },
    },
  });
}
