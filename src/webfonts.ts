import { MakeKey } from '@/u/shared/async/k_async';

/*
 * What evaluation asks of the page's fonts. The phone has its fonts before it draws, so nothing
 * waits for them.
 */

/** The fonts of the page are active; each face has arrived; one face has, by its name. */
export const active_key = MakeKey(null, 'webfonts.active_key');
export const fontface_key = MakeKey(null, 'webfonts.fontface_key');
export const fontface_keys: Record<string, typeof fontface_key> = Object.create(null);
active_key.turn();
fontface_key.turn();

/** The text of a font, which may name one of the app's fonts instead: "var(--font_default)". */
export const substitute_font_token = (face: string): string => face;

/** The text of one font: "Lato:::700". A custom family is a whole font by itself. */
export function to_font_face(family: string | null, variant?: string | null): string | null {
  if (family === null || family.includes(':::custom')) return family;
  return `${family.split(':::', 1)[0]}:::${variant ?? ''}`;
}
