/*
 * Builds the date library twice, once through the app's Babel plugins as for a phone and once as
 * Node loads it, and compares their answers. A spy on reading the packed zone file shows when the
 * phone's copy stops getting by with single zones.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { type PluginItem, transformSync } from '@babel/core';
import type moment from 'moment-timezone';
import { expect, test, vi } from 'vitest';
import { read_late } from './late_zones';

const require_file = createRequire(import.meta.url);
const { plugins } = require_file('../../babel.config.cjs') as { plugins: PluginItem[] };

/** The library as a phone's app has it, beside the one that Node has. */
function library_of_phones(read_all: () => void): typeof moment {
  const load = (name: string): unknown => {
    if (name === 'late_zones') return { read_late };
    // './index' becomes 'moment-timezone/index', while 'moment' stays as it is and is evaluated
    // anew, so changes to `tz` don't reach Node's copy.
    const path = require_file.resolve(name.replace(/^\./, 'moment-timezone'));
    if (path.endsWith('.json')) {
      read_all();
      return require_file(path);
    }
    const made = transformSync(readFileSync(path, 'utf8'), {
      filename: path,
      babelrc: false,
      configFile: false,
      compact: false,
      caller: { name: 'metro', platform: 'android' } as never,
      plugins,
    });
    const module = { exports: {} };
    new Function('require', 'module', 'exports', made?.code ?? '')(load, module, module.exports);
    return module.exports;
  };
  return load('./index') as typeof moment;
}

test('a phone knows the same time zones as the library, and reads each when somebody asks for it', () => {
  vi.stubEnv('TZ', 'Europe/Paris');
  const read_all = vi.fn();
  const late = library_of_phones(read_all);
  const whole = require_file('moment-timezone') as typeof moment;
  // The additions try another case, an unknown name, a name that plain objects inherit, and an
  // empty one.
  const names = [...whole.tz.names(), 'europe/berlin', 'Nowhere', 'constructor', ''];
  for (const name of names) {
    const [found, known] = [late, whole].map(({ tz }) => {
      const { name: own, untils, offsets, abbrs } = tz.zone(name) ?? {};
      return JSON.stringify([own, untils, offsets, abbrs]);
    });
    expect(found).toBe(known);
  }
  expect(late.tz.guess(true)).toBe(whole.tz.guess(true));
  // This must stand before the calls below, which load all zones.
  expect(read_all).not.toHaveBeenCalled();
  const countries = ({ tz }: typeof moment) =>
    (tz.zone('Europe/Oslo') as unknown as { countries(): string[] }).countries();
  expect(countries(late)).toEqual(countries(whole));
  expect(late.tz.names()).toEqual(whole.tz.names());
  expect(late.tz.zonesForCountry('NO')).toEqual(whole.tz.zonesForCountry('NO'));
  // Several calls above need all zones, but the first one deletes `find`, and later ones then skip
  // the loading.
  expect(read_all).toHaveBeenCalledOnce();
});
