/*
 * Tests how texts and languages are looked up, against small tables and a stub app. The code under
 * test reads globals and the installed lib, so both are set anew before each test. A test that
 * needs other settings calls `run_app` again, which replaces the lib and leaves the globals alone.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { lib_of } from '../test/lib';
import {
  add_built_ins,
  app_language,
  format_iso_code_for_browser,
  get_built_in_json_from_data,
  get_iso_code,
  get_language_data,
  get_text,
  get_user_language_field,
  getLanguageName,
  is_rtl,
} from './languages';
import { set_global_lib } from './lib';
import { register_logger } from './logger';

// This runs before the imports are evaluated, so a module that looks for `window` while it loads
// finds one.
vi.hoisted(() => vi.stubGlobal('window', {}));

const log = vi.fn();
register_logger({ log });

function run_app(settings: Record<string, unknown>, edit_mode = false) {
  // `language_text` is the only field that the users have here; any other name counts as gone.
  const user = { field: (name: string) => ({ exists: () => name === 'language_text' }) };
  const app = {
    // Only an unset key becomes null. An empty text stays empty, which keeps an author's choice to
    // show nothing apart from a text never written.
    get_public_setting: (name: string) => settings[name] ?? null,
    custom_type: () => user,
  };
  set_global_lib(
    lib_of({
      app: () => app,
      app_language,
      is_edit_mode: () => edit_mode,
    }),
  );
}

beforeEach(() => {
  log.mockClear();
  const formats = { dayNames: ['dimanche'], monthNames: ['janvier'] };
  globalThis.translation_data = {
    en_us: { CORE: { LOADING: 'Loading', DONE: 'Done', NEW: 'New' } },
    french: { CORE: { LOADING: 'Un instant', DONE: '' }, BUILT_IN: { DATE_FORMAT: formats } },
  };
  globalThis.language_data = { french: { iso_code: 'fr_FR' }, arabic: { is_rtl: true } };
  // The app runs in French while its first language, set below, is German, so a result shows which
  // step of the fallback gave it.
  globalThis.application_language = 'french';
  run_app({
    'text.french.CORE.OWN': 'Le mien',
    'text.french.CORE.SILENT': '',
    app_language: 'german',
    'text.german.CORE.NEW': 'Neu',
    'text.german.CORE.OWN': 'Meins',
  });
});

test.each([
  ["the author's text", 'OWN', 'Le mien', 0],
  ["the author's choice to show nothing", 'SILENT', '', 0],
  ["the platform's text", 'LOADING', 'Un instant', 0],
  ['English where the translation is empty', 'DONE', 'Done', 1],
  ["before it, the author's text in the app's first language", 'NEW', 'Neu', 1],
  ['a note where there is no text at all', 'constructor', '(no translation)', 1],
])('a text of the runtime: %s', (_, key, text, reports) => {
  // For `DONE` the French text is empty and counts as missing: a warning is logged, the author has
  // no German text, and English gives "Done". `NEW` stops one step earlier, at "Neu".
  expect(get_text('CORE', key)).toBe(text);
  expect(log).toHaveBeenCalledTimes(reports);
});

test('a missing text is reported to the owner of the app', () => {
  get_text('CORE', 'DONE');
  expect(log).toHaveBeenCalledWith('warn', 'Missing translation text', {
    display: 'No translation available yet for text CORE-DONE in french',
    tags: { user_level: 'owner_warn' },
    code: expect.any(String),
  });
});

test('texts can be asked for in another language, by its key or its ISO code', () => {
  expect(get_text('CORE', 'LOADING', 'en_us')).toBe('Loading');
  // `fr_FR` is no key of the translations. It is found through a map from ISO codes to keys, which
  // is built from `language_data` at first need and then kept.
  expect(get_text('CORE', 'LOADING', 'fr_FR')).toBe('Un instant');
  expect(get_language_data('klingon')).toBe(undefined);
  expect(get_text('BUILT_IN', 'DATE_FORMAT').dayNames).toEqual(['dimanche']);
});

test.each([
  ['arabic', 'arabic', 'arabic'],
  ['portugese', 'en_us', null],
  [undefined, 'en_us', null],
])('in the editor the setting %s gives the language %s', (setting, language, without_default) => {
  run_app({ app_language: setting }, true);
  // The misspelt setting is first corrected to `portuguese`, which `language_data` lacks here, so
  // it ends like an absent one: English, or null where no default is wanted.
  expect([app_language(), app_language(true)]).toEqual([language, without_default]);
});

test('what is known of a language', () => {
  expect([get_iso_code('french'), get_iso_code('constructor'), get_iso_code()]).toEqual([
    'fr_FR',
    undefined,
    'en_US',
  ]);
  expect([is_rtl('arabic'), is_rtl('french')]).toEqual([true, false]);
  // Only the first two parts of a code count, so `zh_hant_tw` loses its last, and `en` comes back
  // unchanged.
  expect(['pt_br', 'zh-tw', 'en', 'zh_hant_tw'].map(format_iso_code_for_browser)).toEqual([
    'pt-BR',
    'zh-TW',
    'en',
    'zh-HANT',
  ]);
  expect(['pt_br', 'EN', 'zz'].map(getLanguageName)).toEqual(['Portuguese', 'English', '']);
});

test('built-in texts are cut at the commas, nothing trimmed', () => {
  const language = { yes: 'yes', no: 'no', day_names: 'Sun, Mon', month_names: ['Jan', 'Feb'] };
  expect(get_built_in_json_from_data(language)).toEqual({
    YES: 'yes',
    NO: 'no',
    DATE_FORMAT: { dayNames: ['Sun', ' Mon'], monthNames: ['Jan', 'Feb'] },
  });
  expect(() => add_built_ins(null)).toThrow('Language node is null');
});

test("the users' language field counts only when they have it", () => {
  run_app({ language_field: 'language_text' });
  expect(get_user_language_field()).toBe('language_text');
  run_app({ language_field: 'gone_text' });
  expect(get_user_language_field()).toBe(null);
});
