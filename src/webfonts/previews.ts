import type { EditorLib } from '@/editor/host';
import { or_throw } from '@/lib';
import { error as log_error } from '@/logger';
import { own } from '@/u/shared/k_object';
import { add_face, add_stylesheet } from './faces';
import { SYSTEM_FONTS } from './lists';
import { convert_all_legacy, get_canonical, get_unquoted_face_and_variant } from './values';

/* Shows an author fonts that his app may not have yet. Only the editor does. */

/** Latin and Arabic: a font is good when it has either. */
const FONT_TEST_STRING = 'BESbswyأسئلة وأجوبة';

/** What was asked for, so that nothing is asked for twice. */
export const already_loaded: string[] = [];

const is_loaded = (value: string) => already_loaded.includes(value) || SYSTEM_FONTS.includes(value);

/** Families get their new names in the list itself. `on_active` is called once all can be seen. */
export function load_for_preview(values: string[], on_active?: () => void): void {
  convert_all_legacy(values);
  const fonts = values.map((value) => get_canonical(value) ?? '');
  const missing = [...new Set(fonts)].filter((value) => value && !is_loaded(value));
  already_loaded.push(...missing);
  const loads = missing.map((value) =>
    load(value).catch((error) => log_error('A font can not be shown', { value, error })),
  );
  void Promise.all(loads).then(() => on_active?.());
}

async function load(value: string): Promise<void> {
  const { font_family = '', variant } = get_unquoted_face_and_variant(value);
  const { app, font_catalogue = [] } = or_throw() as ReturnType<typeof or_throw> &
    Partial<EditorLib>;
  if (variant === 'custom') {
    const address = own(app().get_public_setting('fonts'), font_family);
    if (typeof address === 'string') await add_stylesheet(address);
    return;
  }
  const files = font_catalogue.find(({ family }) => family === font_family)?.files ?? {};
  const address = own(files, variant ?? 'regular');
  if (address) await add_face(font_family, address, variant ?? 'regular').load();
}

/** Whether an author's own font, which a stylesheet brings, can be shown. */
export function check_font_valid(
  family: string,
  url: string,
  on_active: (family: string, url: string) => void,
  on_inactive: (family: string, url: string) => void,
): void {
  void renders(family, url).then((is_good) => {
    if (is_good) {
      on_active(family, url);
      return;
    }
    on_inactive(family, url);
    console.log('fontinactive being called for ', family, ', Google says the fonts didnt render');
  });
}

async function renders(family: string, url: string): Promise<boolean> {
  const sheet = await add_stylesheet(url).catch(() => null);
  if (!sheet) return false;
  const faces = document.fonts.load(`16px ${JSON.stringify(family)}`, FONT_TEST_STRING);
  const is_good = await faces.then(
    ({ length }) => length > 0,
    () => false,
  );
  // What is wrong there would stand in the way of the next attempt.
  if (!is_good) sheet.remove();
  return is_good;
}
