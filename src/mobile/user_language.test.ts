/*
 * Gives the device a list of languages, runs `setUserLanguage` and compares the two globals it
 * writes, `application_language` and `language_data`. The locales must be in place before the
 * call, because they are read during it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { set_global_lib } from '@/lib';
import { getLocales } from '@/platform/locales';
import { lib_of } from '../../test/lib';
import { setUserLanguage } from './user_language';

vi.mock('@/platform/locales', () => ({ getLocales: vi.fn() }));

/**
 * Entry `a` has no fallback and must simply be passed over. `fr_fr` can serve a device set to
 * fr-CA because its part before the underscore equals the language code `fr`.
 */
const settings: Record<string, unknown> = {
  app_language: 'en_us',
  supported_mobile_languages: { a: {}, b: { fallback: 'fr_fr' }, c: { fallback: 'pt_br' } },
};

beforeEach(() => {
  const get_public_setting = (name: string) => settings[name] ?? null;
  set_global_lib(lib_of({ app: () => ({ get_public_setting }) }));
});

const texts = {
  en_us: { yes: 'yes', no: 'no', dayNames: ['Sunday'], monthNames: ['January'] },
  fr_fr: { yes: 'oui', no: 'non', dayNames: ['dimanche'], monthNames: ['janvier'] },
  pt_br: { yes: 'sim', no: 'não', dayNames: ['domingo'], monthNames: ['janeiro'] },
};

test.each([
  ['the same language and region', ['pt-BR'], 'pt_br'],
  ['another region of the language', ['fr-CA'], 'fr_fr'],
  [
    'the first that the app speaks, even if a later one fits better',
    ['de-DE', 'fr-CA', 'pt-BR'],
    'fr_fr',
  ],
  ['none: the language of the app', ['de-DE'], 'en_us'],
  ['no language at all', [], 'en_us'],
])('a device with %s', (_, tags, chosen) => {
  const locales = tags.map((languageTag) => ({
    languageTag,
    languageCode: languageTag.slice(0, 2),
  }));
  vi.mocked(getLocales).mockReturnValue(locales as never);
  setUserLanguage(texts);
  expect(application_language).toBe(chosen);
  // The cast is for the type checker alone; `chosen` may be any key of `texts`. The names are
  // changed here because the global uses snake case.
  const { yes, no, dayNames: day_names, monthNames: month_names } = texts[chosen as 'en_us'];
  expect(language_data).toEqual({
    [chosen]: { yes, no, day_names, month_names, iso_code: chosen },
  });
});
