import { md5 } from 'js-md5';
import { app_fonts } from './look.ts';
import { public_app } from './public_app.ts';
import type { Definition } from './ship.ts';
import { translation_data } from './texts.ts';

/** The definition without what is written there as its number. */
export const unnumbered = ({
  last_change: _,
  last_change_date: __,
  ...held
}: Definition): Definition => held;

/**
 * The number of a version of the app comes from all that phones get with it, the runtime's texts and the fonts,
 * too: whoever has the definition knows it, the server as the builds. What is secret doesn't count: a number that
 * everybody sees would tell who has guessed it.
 */
export function number_of(definition: Definition): number {
  const held = [public_app(unnumbered(definition)), translation_data, app_fonts('')];
  // As many digits as a number holds exactly.
  return Number.parseInt(md5(JSON.stringify(held)).slice(0, 12), 16);
}

/** The definition as a version that phones can name. */
export const numbered = (definition: Definition): Definition => ({
  ...definition,
  last_change: number_of(definition),
});
