import { createContext, Script } from 'node:vm';
import { evaluate } from '@/lang/evaluation/evaluator';
import type { LibObject } from '@/lib';
import { OwnerError } from '@/u/shared/errors';

/*
 * A phone tells lists with the expressions that make them, and a user may choose what a text is searched
 * for. Some of these would keep the server busy for years, and everybody else waits meanwhile. Others need
 * more room than it has.
 */

/** In milliseconds: of a step between two pauses, and of a pattern within one text. */
const LONGEST_WORK = 30_000;
const LONGEST_LOOK = 1000;
/** So many take a few tenths of a second at worst. */
const FEW_STEPS = 2e7;

/** In characters: of all that a step makes of the items of lists. */
const LONGEST_TEXTS = 100_000_000;

let began = 0;
let length = 0;
export function begin_work(): void {
  began = performance.now();
  length = 0;
}

function check_time(): void {
  if (performance.now() - began < LONGEST_WORK) return;
  throw new OwnerError('Slow list', {
    display: `The server has worked on a list for more than ${LONGEST_WORK / 1000} seconds`,
  });
}

/** For what is made of an item, as it is stored: who replaces a letter may make its text a thousand times as long. */
export function weighed(made: unknown): unknown {
  if (typeof made === 'string') length += made.length;
  if (length < LONGEST_TEXTS) return made;
  throw new OwnerError('Long texts', {
    display: `The server has made texts of more than ${LONGEST_TEXTS / 1e6} million characters of a list`,
  });
}

/** For each item of a list. */
export const evaluate_in_time: LibObject['evaluate'] = (...asked) => {
  check_time();
  return evaluate(...asked);
};

const script = new Script('look()');
const place: { look?: () => void } = createContext({});

/** Signs stand for themselves there. */
const PIECE = /\\(.)|\[(?:\\.|[^\\\]])*\]/gs;

/**
 * To watch over a search takes a thread, which costs more than most searches do: a long list would wait for
 * nothing else. Without repeated groups, a pattern tries no more than all ways to share the text out.
 */
function is_quick(text: string, { source }: RegExp): boolean {
  const outline = source.replace(PIECE, (_, escaped = '') =>
    // What a group has found is looked for again.
    /[1-9k]/.test(escaped) ? '*' : 'a',
  );
  if (/\)[*+{]/.test(outline)) return false;
  const repetitions = outline.match(/[*+?{]/g)?.length ?? 0;
  let steps = 2 ** (outline.match(/\|/g)?.length ?? 0);
  for (let one = 1; one <= repetitions + 1; one++) steps *= (text.length + one) / one;
  return steps < FEW_STEPS;
}

export const look_in_time: LibObject['look_in_time'] = (text, pattern, look) => {
  check_time();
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
