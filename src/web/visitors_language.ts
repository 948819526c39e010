import {
  app_language,
  asked_language,
  format_iso_code_for_browser,
  known_language,
} from '@/languages';
import { or_throw } from '@/lib';
import type { AppData } from '@/mobile/app_data';
import { setUserLanguage } from '@/mobile/user_language';
import { session_storage } from '@/u/client_storage';
import { is_edit_mode } from '@/u/shared/run_environment';
import './reading_direction.css';

const CHOSEN = 'kestro_language';

/** Arabic, Hebrew and their neighbours, by how their codes begin. */
const FROM_RIGHT_TO_LEFT = /^(ar|ckb|dv|fa|he|iw|ps|sd|ug|ur|yi)(_|-|$)/i;

/**
 * Has the page speak the language that its address asks for, else the one that an earlier page of this
 * visit was asked for, else the browser's.
 */
export function speak(translations: NonNullable<AppData['translation_data']>): void {
  const chosen = asked_language(or_throw().location.get_query());
  if (chosen) session_storage?.setItem(CHOSEN, chosen);
  const others = [session_storage?.getItem(CHOSEN) ?? '', ...navigator.languages];
  const known = others.map((tag) => known_language(translations, tag)).find(Boolean);
  setUserLanguage(translations, chosen ?? known);

  const language = app_language();
  const record = globalThis.language_data?.[language];
  // In the editor all stands where its author put it.
  if (record && !is_edit_mode() && FROM_RIGHT_TO_LEFT.test(language)) record.is_rtl = true;
  const { documentElement } = document;
  documentElement.lang = format_iso_code_for_browser(language);
  documentElement.classList.toggle('kestro-from-right', !!record?.is_rtl);
}
