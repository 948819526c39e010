import ISO6391 from 'iso-639-1';
import { NO_TRANSLATION } from './constants/system_texts';
import type { AuthorValue, JSONNode } from './lang/contracts/values';
import { Lib, or_throw } from './lib';
import * as logger from './logger';
import { UnexpectedError } from './u/shared/errors';
import { own } from './u/shared/k_object';
import { on_client, on_server } from './u/shared/run_environment';

/** The runtime's texts in one language, by section and key. */
export type Translations = Record<string, AuthorValue>;

export interface LanguageRecord {
  iso_code?: string;
  is_rtl?: boolean;
  yes?: string;
  no?: string;
  /** Lists, or texts with commas between the names. */
  day_names?: string | string[];
  month_names?: string | string[];
}

const DEFAULT_LANGUAGE = 'en_us';
const DEFAULT_ISO_CODE = 'en_US';

/** Where the server keeps its tables. */
export const LANGUAGE_DATA_TYPE_TO_KEY = {
  language: 'server_languages',
  translation: 'server_translations',
  application_message: 'server_application_messages',
} as const;

/** A text of the runtime, in the app's language if none is named. */
export function get_text(section: string, key: string, language?: string): AuthorValue {
  const lib = Lib();
  if (!lib?.app) return null;
  if (!on_client()) return undefined;
  return find_text(get_language_data, section, key, language ?? lib.app_language());
}

/**
 * The text as the app's author put it, else as the platform translates it. One that isn't translated yet
 * is the author's in the app's first language, else in English.
 */
export function find_text(
  translations_of: (language: string) => Translations | undefined,
  section: string,
  key: string,
  language: string,
): AuthorValue {
  const app = or_throw().app();
  const written = (of: string) => app.get_public_setting(`text.${of}.${section}.${key}`) ?? null;
  const translated = (of: string) => own(own(translations_of(of), section), key) ?? '';
  const text = written(language) ?? (translated(language) || null);
  if (text !== null) return text;
  logger.owner_warn('Missing translation text', {
    display: `No translation available yet for text ${section}-${key} in ${language}`,
  });
  return written(first_language()) ?? (translated(DEFAULT_LANGUAGE) || NO_TRANSLATION);
}

/** In which its author writes the app. */
export const first_language = (): string =>
  or_throw().app().get_public_setting('app_language') ?? DEFAULT_LANGUAGE;

/** "en_us" names the same language as "en-US". */
const normal = (code: string): string => code.toLowerCase().replace(/[_-]/g, '');

export const find_language = (codes: readonly string[], tag: string): string | undefined =>
  codes.find((code) => normal(code) === normal(tag));

/**
 * The language that somebody asks for, if the platform or the app's author has texts in it: in this
 * region's form, else in another's.
 */
export function known_language(translations: object | undefined, tag: string): string | undefined {
  const codes = [translations, or_throw().app().get_public_setting('text')].flatMap((texts) =>
    Object.keys(texts ?? {}),
  );
  const spoken = (code: string) => code.toLowerCase().split(/[_-]/)[0];
  return find_language(codes, tag) ?? codes.find((code) => spoken(code) === spoken(tag));
}

/** The language that the query of a page's address asks for, if the app speaks it. */
export const asked_language = ({ lang }: Record<string, unknown>): string | undefined =>
  lang ? known_language(globalThis.translation_data, String(lang)) : undefined;

/** Only a page that is loaded anew speaks another one. */
export function speaks_otherwise(query: Record<string, unknown>): boolean {
  const asked = asked_language(query);
  return !!asked && asked !== or_throw().app_language();
}

/**
 * The key of the running app's language; in the editor, of the one that the author chose. Absent
 * only while the app is still starting.
 */
export function app_language(): string;
export function app_language(no_default: boolean): string | null;
export function app_language(no_default = false): string | null | undefined {
  const lib = Lib();
  if (!lib?.is_edit_mode()) return on_client() ? globalThis.application_language : undefined;
  const setting = lib.app().get_public_setting('app_language');
  // An early version of the editor stored the name misspelt.
  const chosen = setting === 'portugese' ? 'portuguese' : setting;
  if (chosen && is_language_available(chosen)) return chosen;
  return no_default ? null : DEFAULT_LANGUAGE;
}

export let iso_based_language_obj: Record<string, string> | null = null;

/** Takes a language's key or its ISO code. */
export function get_language_data(language: string): Translations | undefined {
  if (on_server()) throw new UnexpectedError('Cannot call get_language_data on server side');
  const known = own(globalThis.translation_data, language);
  if (known) return known;
  iso_based_language_obj ??= iso_lookup_language();
  return own(globalThis.translation_data, own(iso_based_language_obj, language) ?? '');
}

export function get_languages_data(): Record<string, LanguageRecord> {
  return (on_client() && globalThis.language_data) || {};
}
export const available_languages = (): string[] => Object.keys(get_languages_data());
export const is_language_available = (language: string): boolean =>
  Object.hasOwn(get_languages_data(), language);

export function iso_lookup_language(): Record<string, string> {
  return Object.fromEntries(
    Object.entries(get_languages_data()).map(([key, { iso_code }]) => [iso_code, key]),
  );
}

export function get_iso_code(language?: string | null): string | undefined {
  return language ? own(get_languages_data(), language)?.iso_code : DEFAULT_ISO_CODE;
}

/** Whether the language is written from right to left. */
export function is_rtl(language: string): boolean | undefined {
  return on_client() ? !!own(get_languages_data(), language)?.is_rtl : undefined;
}

/** "pt-BR" for "pt_br". */
export function format_iso_code_for_browser(code: string): string {
  const [language = '', region] = code.split(/[_-]/);
  return region === undefined ? code : `${language}-${region.toUpperCase()}`;
}

/** The English name of the language that the code begins with; empty for an unknown one. */
export const getLanguageName = (code: string): string =>
  ISO6391.getName(code.slice(0, 2).toLowerCase());

/** The texts with which every language comes. */
export interface BuiltInTexts {
  YES: AuthorValue;
  NO: AuthorValue;
  DATE_FORMAT: { dayNames: string[]; monthNames: string[] };
}

const names = (list: string | string[]) => (typeof list === 'string' ? list.split(',') : list);

export function get_built_in_json(
  texts: Record<'yes_text' | 'no_text' | 'day_names_text' | 'month_names_text', AuthorValue>,
): BuiltInTexts {
  return {
    YES: texts.yes_text,
    NO: texts.no_text,
    DATE_FORMAT: {
      dayNames: names(texts.day_names_text),
      monthNames: names(texts.month_names_text),
    },
  };
}

export function get_built_in_json_from_data(data: LanguageRecord | null | undefined): BuiltInTexts {
  if (!data) throw new UnexpectedError('Language data is null for get_built_in_json_from_data');
  return get_built_in_json({
    yes_text: data.yes,
    no_text: data.no,
    day_names_text: data.day_names,
    month_names_text: data.month_names,
  });
}

export function add_built_ins(node: JSONNode | null | undefined): BuiltInTexts {
  if (!node) throw new UnexpectedError('Language node is null for add_built_ins');
  return get_built_in_json({
    yes_text: node.child('yes_text').get(),
    no_text: node.child('no_text').get(),
    day_names_text: node.child('day_names_text').get(),
    month_names_text: node.child('month_names_text').get(),
  });
}

/** The field of the users in which the app keeps their language, when it has one. */
export function get_user_language_field(): string | null {
  const app = or_throw().app();
  const field = app.get_public_setting('language_field');
  return field && app.custom_type('user')?.field(field).exists() ? field : null;
}
