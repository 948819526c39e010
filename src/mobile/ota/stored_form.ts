import type { AuthorValue } from '@/lang/contracts/values';
import type { AppData } from '@/mobile/app_data';
import { is_plain_record } from '@/u/shared/k_object';

/*
 * How app data lie on the device. A large app has hundreds of views, pages and data types, and a start
 * needs few of them. So each has a line of its own, which is read when somebody first asks for it:
 *
 *     {"data":{…,"mobile_views":{"home":null,"book":null}},"places":[["appjson","mobile_views","home"],…]}
 *     {"name":"Home",…}
 *     {"name":"Book",…}
 */
type Place = string[];

/** What is shorter stays with the rest. */
const LEAST_LENGTH = 500;

export function to_stored_form(data: AppData): string {
  const places: Place[] = [];
  const texts: string[] = [];
  /** The records so many levels below are put apart. */
  const put_apart = (value: unknown, levels: number, place: Place): unknown => {
    if (!is_plain_record(value)) return value;
    if (levels) {
      const members = Object.entries(value).map(([name, member]) => [
        name,
        put_apart(member, levels - 1, [...place, name]),
      ]);
      return Object.fromEntries(members);
    }
    const text = JSON.stringify(value);
    if (text.length < LEAST_LENGTH) return value;
    places.push(place);
    texts.push(text);
    return null;
  };
  const rest = {
    ...data,
    appjson: put_apart(data.appjson, 2, ['appjson']),
    kestro_run_derived: put_apart(data.kestro_run_derived, 1, ['kestro_run_derived']),
  };
  return [JSON.stringify({ data: rest, places }), ...texts, ''].join('\n');
}

/** Throws for a text that was cut short. */
export function from_stored_form(stored: string): AppData {
  const [first = '', ...texts] = stored.split('\n');
  const parsed: AuthorValue = JSON.parse(first);
  // Older versions of the runtime have stored one text.
  if (!parsed?.places) return parsed;
  const { data, places }: { data: AppData; places: Place[] } = parsed;
  if (texts.pop() !== '' || texts.length !== places.length) {
    throw new SyntaxError('The stored app data were cut short');
  }
  places.forEach((place, at) => {
    let record: AuthorValue = data;
    for (const name of place.slice(0, -1)) record = record[name];
    read_late(record, place.at(-1) as string, () => JSON.parse(texts[at] as string));
  });
  return data;
}

/** Puts a member in its place that is made when it is first read. */
function read_late(record: object, name: string, make: () => unknown): void {
  const settle = (value: unknown) => {
    Object.defineProperty(record, name, { value, writable: true });
    return value;
  };
  Object.defineProperty(record, name, { get: () => settle(make()), set: settle });
}
