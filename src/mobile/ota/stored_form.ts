import type { AuthorValue } from '@/lang/contracts/values';
import type { AppData } from '@/mobile/app_data';
import { is_plain_record } from '@/u/shared/k_object';

/*
 * How app data lie on the device: as their JSON text. A large app has hundreds of views, pages and data
 * types, and a start needs few of them. So the text begins with the places of these parts in it, and
 * each is read when somebody first asks for it.
 */
type Part = [path: string[], start: number, length: number];

/** What is shorter is read with the rest. */
const LEAST_LENGTH = 500;
/** The records so many levels below these members are parts. */
const levels_of = new Map([
  ['appjson', 2],
  ['kestro_run_derived', 1],
]);

export function to_stored_form(data: AppData): string {
  const parts: Part[] = [];
  const texts: string[] = [];
  let length = 0;
  const add = (text: string) => {
    texts.push(text);
    length += text.length;
  };
  const write = (value: unknown, levels: number, path: string[]): void => {
    const is_record = is_plain_record(value);
    if (is_record && levels > 0) {
      add('{');
      write_members(value, () => levels - 1, path);
      add('}');
      return;
    }
    const text = JSON.stringify(value);
    if (is_record && levels === 0 && text.length >= LEAST_LENGTH) {
      parts.push([path, length, text.length]);
    }
    add(text);
  };
  const write_members = (
    record: object,
    levels: (name: string) => number,
    path: string[],
    separator = '',
  ): void => {
    for (const [name, member] of Object.entries(record)) {
      if (member === undefined) continue;
      add(`${separator}${JSON.stringify(name)}:`);
      write(member, levels(name), [...path, name]);
      separator = ',';
    }
  };
  write_members(data, (name) => levels_of.get(name) ?? -1, [], ',');
  const places = JSON.stringify(parts);
  return `{"parts_length":${places.length},"parts":${places}${texts.join('')}}`;
}

/** Throws for a text that was cut short. */
export function from_stored_form(stored: string): AppData {
  const [head, length] = /^\{"parts_length":(\d+),"parts":/.exec(stored) ?? [];
  // Older versions of the runtime have stored no places.
  if (!head) return JSON.parse(stored);
  const begin = head.length + Number(length);
  const parts: Part[] = JSON.parse(stored.slice(head.length, begin));
  const rest: string[] = [];
  let end = begin;
  for (const [, start, length] of parts) {
    rest.push(stored.slice(end, begin + start));
    end = begin + start + length;
  }
  rest.push(stored.slice(end));
  const { parts: _, ...data } = JSON.parse(`{"parts":0${rest.join('null')}`);
  for (const [path, start, length] of parts) {
    let record: AuthorValue = data;
    for (const name of path.slice(0, -1)) record = record[name];
    const read = () => JSON.parse(stored.slice(begin + start, begin + start + length));
    read_late(record, path.at(-1) as string, read);
  }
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
