import { createContext, Script } from 'node:vm';
import { evaluate } from '@/lang/evaluation/evaluator';
import type { LibObject } from '@/lib';
import { OwnerError } from '@/u/shared/errors';

/*
 * A phone tells lists with the expressions that make them, and a user may choose what a text is searched
 * for. Some of these would keep the server busy for years, and everybody else waits meanwhile.
 */

/** In milliseconds: of a step between two pauses, and of a pattern within one text. */
const LONGEST_WORK = 30_000;
const LONGEST_LOOK = 1000;
/** So many steps take no time that anybody would notice. */
const FEW_STEPS = 1e6;

let began = 0;
export function begin_work(): void {
  began = performance.now();
}

/** For each item of a list. */
export const evaluate_in_time: LibObject['evaluate'] = (...asked) => {
  if (performance.now() - began < LONGEST_WORK) return evaluate(...asked);
  throw new OwnerError('Slow list', {
    display: `The server has worked on a list for more than ${LONGEST_WORK / 1000} seconds`,
  });
};

const script = new Script('look()');
const place: { look?: () => void } = createContext({});

/** To watch over a search costs more than most searches do. */
function is_quick(text: string, { source }: RegExp): boolean {
  const choices = source.match(/[*+?{]/g)?.length ?? 0;
  return !/\)[*+?{]/.test(source) && (text.length + 1) ** (choices + 1) < FEW_STEPS;
}

export const look_in_time: LibObject['look_in_time'] = (text, pattern, look) => {
  if (is_quick(text, pattern)) return look();
  let found: { value: ReturnType<typeof look> } | undefined;
  place.look = () => {
    found = { value: look() };
  };
  try {
    script.runInContext(place, { timeout: LONGEST_LOOK });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ERR_SCRIPT_EXECUTION_TIMEOUT') throw error;
  }
  if (found) return found.value;
  throw new OwnerError('Slow regex', {
    display: `The server has looked for ${pattern} in a text for more than a second`,
  });
};
