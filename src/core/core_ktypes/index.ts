import type { KtypeBuilder, KtypePlugin, KtypeProvider } from '@/lang/contracts/ktype';
import list from './providers/list';
import struct from './providers/struct';
import sys from './providers/sys';
import * as registry from './registry';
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

/** In the order in which the types are listed. */
export const plugins: Record<string, KtypePlugin | KtypeBuilder> = {
  text,
  number,
  number_range,
  null: null_type,
  date,
  date_range,
  dateinterval,
  boolean,
  file,
  image,
  geographic_address,
  key_combination,
};

export const providers: Record<string, KtypeProvider> = { sys, struct, list };

/** What the plugin loader offers under the kind "ktype". */
export const all = { ...plugins, ...providers };

for (const [name, plugin] of Object.entries(plugins)) registry.plugins.add(name, plugin);
for (const [prefix, provider] of Object.entries(providers))
  registry.providers.add(prefix, provider);
