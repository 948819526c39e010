/*
 * Builds two tables, one of single types and one of namespaces, whose entries are functions, so an
 * imported module is read when its entry is called and not while the tables are built. The tables
 * are handed to the registry's `plugins` and `providers` as a side effect of importing this
 * module. The same entries, merged into one object, are exported as `all`.
 */
import { SYSTEM_TYPE_IDS } from '@/constants/db';
import type { KtypeBuilder, KtypePlugin, KtypeProvider } from '@/lang/contracts/ktype';
import { type FakeType, SPECIAL_TYPES } from '@/lang/types/special_types';
import { on_demand } from '@/u/shared/on_demand';
import api from './providers/api';
import api_wf_data from './providers/api_wf_data';
import custom from './providers/custom';
import element from './providers/element';
import list from './providers/list';
import option from './providers/option';
import struct from './providers/struct';
import style from './providers/style';
import sys from './providers/sys';
import { plugins, providers } from './registry';
import any_thing from './types/any_thing';
import boolean from './types/boolean';
import date from './types/date';
import date_range from './types/date_range';
import dateinterval from './types/dateinterval';
import file from './types/file';
import geographic_address from './types/geographic_address';
import image from './types/image';
import key_combination from './types/key_combination';
import null_type from './types/null';
import number from './types/number';
import number_range from './types/number_range';
import text from './types/text';
import user from './types/user';
import { create_custom_ktype } from './utilities/custom_ktype';

/** Things that the platform itself keeps: orders, tokens. */
const special_type = (name: string) => () => {
  // The lookup runs when the table entry is called. The cast hides a miss from the compiler, so a
  // name in SYSTEM_TYPE_IDS needs an entry in SPECIAL_TYPES whose `name()` is the same.
  const type = SPECIAL_TYPES.find((one) => one.name() === name) as FakeType;
  const build = () => create_custom_ktype(name, type, { no_shared: true });
  // The flag is set on the builder function itself, which stays callable.
  return Object.assign(build, { dont_list: true });
};

/** In the order in which the types are listed. */
const types: Record<string, () => KtypePlugin | KtypeBuilder> = {
  text: () => text,
  number: () => number,
  number_range: () => number_range,
  // `null` is a reserved word, so the import has another name than the key.
  null: () => null_type,
  date: () => date,
  date_range: () => date_range,
  dateinterval: () => dateinterval,
  boolean: () => boolean,
  file: () => file,
  image: () => image,
  geographic_address: () => geographic_address,
  key_combination: () => key_combination,
  user: () => user,
  _any_thing: () => any_thing,
  ...Object.fromEntries(Object.values(SYSTEM_TYPE_IDS).map((name) => [name, special_type(name)])),
};

/**
 * These are spread after the types in `all`, so a name used in both tables would give the provider
 * there.
 */
const namespaces: Record<string, () => KtypeProvider> = {
  sys: () => sys,
  element: () => element,
  style: () => style,
  struct: () => struct,
  list: () => list,
  custom: () => custom,
  api: () => api,
  api_wf_data: () => api_wf_data,
  option: () => option,
};

/** What the plugin loader offers under the kind "ktype". */
export const all = on_demand<KtypePlugin | KtypeBuilder | KtypeProvider>({
  ...types,
  ...namespaces,
});

plugins.begin_with(types);
providers.begin_with(namespaces);
