import { md5 } from 'js-md5';
import { public_app } from './public_app.ts';
import type { Definition } from './ship.ts';

/**
 * The number of a version of the app comes from what the version holds: whoever has the definition knows it,
 * the server as the builds. What is written there as its number doesn't count, and neither does what is secret:
 * a number that everybody sees would tell who has guessed it.
 */
export function number_of({ last_change: _, last_change_date: __, ...held }: Definition): number {
  // As many digits as a number holds exactly.
  return Number.parseInt(md5(JSON.stringify(public_app(held))).slice(0, 12), 16);
}

/** The definition as a version that phones can name. */
export const numbered = (definition: Definition): Definition => ({
  ...definition,
  last_change: number_of(definition),
});
