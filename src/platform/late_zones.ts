import type moment from 'moment-timezone';

/** The library's own, and what it calls first whenever it looks for a zone. */
type Zones = typeof moment.tz & {
  _zones: Record<string, unknown>;
  find?: (name: string) => void;
  Zone: { prototype: { countries(): string[] } };
};

/**
 * Gives the date library its zones one by one. `find` has the text of one, or of another name for one. Who wants
 * to know all of them, gets them.
 */
export function read_late(
  library: typeof moment,
  find: (name: string) => string | undefined,
  read_all: () => Parameters<typeof moment.tz.load>[0],
): typeof moment {
  const tz = library.tz as Zones;
  tz.find = (name) => {
    const text = Object.hasOwn(tz._zones, name) ? undefined : find(name);
    if (!text) return;
    if (text.split('|', 3).length > 2) tz.add(text);
    else tz.link(text);
  };
  const load_all = () => {
    if (!tz.find) return;
    delete tz.find;
    tz.load(read_all());
  };
  const own_guess = tz.guess;
  tz.guess = (ignore_cache) => {
    const zone = tz.zone(name_by_device());
    if (zone) return zone.name;
    // By the clock of the device.
    load_all();
    return own_guess(ignore_cache);
  };
  for (const name of ['names', 'countries', 'zonesForCountry'] as const) {
    const own = tz[name] as (...args: unknown[]) => never;
    tz[name] = (...args: unknown[]) => {
      load_all();
      return own(...args);
    };
  }
  const { countries } = tz.Zone.prototype;
  tz.Zone.prototype.countries = function () {
    load_all();
    return countries.call(this);
  };
  return library;
}

function name_by_device(): string {
  try {
    return Intl.DateTimeFormat().resolvedOptions().timeZone ?? '';
  } catch {
    // The engine refuses some zones that a user can choose.
    return '';
  }
}
