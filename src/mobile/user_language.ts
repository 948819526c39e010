import { find_language, type Translations } from '@/languages';
import { or_throw } from '@/lib';
import { getLocales } from '@/platform/locales';

type Texts = Record<string, Translations>;

/** Chooses the language in which the app speaks to this user, for the whole run. He may have asked for one. */
export function setUserLanguage(translation_data: Texts, asked_for?: string): void {
  const code =
    asked_for ??
    device_language(translation_data) ??
    or_throw().app().get_public_setting('app_language');
  const { dayNames, monthNames, yes, no } = translation_data[code] ?? {};
  globalThis.language_data = {
    [code]: { day_names: dayNames, month_names: monthNames, yes, no, iso_code: code },
  };
  globalThis.application_language = code;
}

/** The first of the device's languages that the app speaks, in this region's form or another's. */
function device_language(translation_data: Texts): string | undefined {
  const supported: Record<string, { fallback?: string }> =
    or_throw().app().get_public_setting('supported_mobile_languages') ?? {};
  const fallbacks = Object.values(supported).flatMap(({ fallback }) => fallback ?? []);
  for (const { languageTag, languageCode } of getLocales()) {
    const exact = find_language(Object.keys(translation_data), languageTag);
    const code = exact ?? fallbacks.find((one) => one.split('_')[0] === languageCode);
    if (code) return code;
  }
  return undefined;
}
