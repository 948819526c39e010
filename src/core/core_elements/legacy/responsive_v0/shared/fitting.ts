import { log } from '@/logger';
import { wait_for_updates } from '@/u/shared/async/autorun';

/** A text whose element is to be as high as what it says. */
interface Fitting {
  /** Writes the text. */
  write(): void;
  /** Gives the height that it needs. */
  measure(): number | undefined;
  /** Takes on the height. */
  fit(height: number | undefined): void;
}

let waiting = new Set<Fitting>();

/**
 * Fits the text once the present changes are through, together with all that wait for that: all are
 * written before the first is measured. Else the browser would lay out the page for each of them.
 */
export function fit_with_others(text: Fitting): void {
  const is_first = !waiting.size;
  waiting.add(text);
  if (is_first) wait_for_updates(fit_all);
}

function fit_all(): void {
  const texts = [...waiting];
  waiting = new Set();
  for (const text of texts) attempt(() => text.write());
  const heights = texts.map((text) => attempt(() => text.measure()));
  texts.forEach((text, at) => void attempt(() => text.fit(heights[at])));
}

/** One text that fails leaves the others alone. */
function attempt<T>(step: () => T): T | undefined {
  try {
    return step();
  } catch (failure) {
    log(failure);
    return undefined;
  }
}
