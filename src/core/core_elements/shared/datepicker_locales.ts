import { get_iso_code } from '@/languages';
import { warn } from '@/logger';

/** In which languages the date picker of web pages speaks, and for which countries; the first serves others. */
const files = [
  'ar bg_BG bs_BA ca_ES cs_CZ da_DK de_DE el_GR es_ES et_EE eu_ES fa_ir fi_FI fr_FR gl_ES he_IL',
  'hi_IN hr_HR hu_HU id_ID is_IS it_IT ja_JP ko_KR lt_LT lv_LV nb_NO ne_NP nl_NL no_NO pl_PL',
  'pt_PT pt_BR ro_RO ru_RU sk_SK sl_SI sv_SE th_TH tr_TR uk_UA vi_VN zh_CN zh_TW',
].flatMap((line) => line.split(' '));

const language_of = (code: string) => code.split(/[-_]/, 1)[0];

/** The file that the picker needs beside itself. English needs none. */
export function get_datepicker_locale(language?: string | null): string | undefined {
  const code = get_iso_code(language) ?? '';
  if (language_of(code) === 'en') return undefined;
  const offered = files.filter((file) => language_of(file) === language_of(code));
  if (!offered.length) warn('Missing datepicker translation', { lang_file: code });
  return offered.find((file) => file === code) ?? offered[0];
}
