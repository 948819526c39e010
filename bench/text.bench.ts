/*
 * Measures the search for links in two repetitive texts, each at two lengths, to show how time
 * grows with length.
 */
import type { Bench } from './bench.ts';

/** Twice the text takes twice as long, four times the text four times. */
const searched =
  (part: string, length: number): Bench[string][string] =>
  async () => {
    const { replace_links_emails } = await import('@/core/core_elements/shared/text');
    // Both parts divide the lengths evenly: 100,000 / 5 repeats '[url ' 20,000 times.
    const text = part.repeat(length / part.length);
    return () => replace_links_emails({ run_mode: () => true }, { text });
  };

const bench: Bench = {};
const texts = { 'letters without a blank': 'a', 'links that never close': '[url ' };
for (const [title, part] of Object.entries(texts)) {
  bench[`links in 100 kB of ${title}`] = {
    kestro: searched(part, 100_000),
    'four times the text:': searched(part, 400_000),
  };
}
export default bench;
