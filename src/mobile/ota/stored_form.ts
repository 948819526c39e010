import type { AuthorValue } from '@/lang/contracts/values';
import type { AppData } from '@/mobile/app_data';
import { is_plain_record } from '@/u/shared/k_object';

/*
 * How app data lie on the device. A large app has hundreds of views, pages and data types, and a start
 * needs few of them: each is a text of its own there, which is read when somebody first asks for it.
 * They follow the text of all the rest, whose length stands in the first line.
 */
interface Main {
  data: AppData;
  /** In the order of their texts. */
  parts: [path: string[], length: number][];
}

/** What is shorter is read with the rest. */
const LEAST_LENGTH = 500;

export function to_stored_form(data: AppData): string {
  const parts: Main['parts'] = [];
  const texts: string[] = [];
  /** The records so many levels below the value become parts. */
  const without_parts = (value: unknown, levels: number, ...path: string[]): unknown => {
    if (!is_plain_record(value)) return value;
    if (levels > 0) {
      const members = Object.entries(value).map(([name, member]) => [
        name,
        without_parts(member, levels - 1, ...path, name),
      ]);
      return Object.fromEntries(members);
    }
    const text = JSON.stringify(value);
    if (text.length < LEAST_LENGTH) return value;
    parts.push([path, text.length]);
    texts.push(text);
    return null;
  };
  const appjson = without_parts(data.appjson, 2, 'appjson');
  const derived = without_parts(data.kestro_run_derived, 1, 'kestro_run_derived');
  const main = JSON.stringify({ data: { ...data, appjson, kestro_run_derived: derived }, parts });
  return `${main.length}\n${main}${texts.join('')}`;
}

/** Throws for a text that was cut short. */
export function from_stored_form(stored: string): AppData {
  const [head, length] = /^(\d+)\n/.exec(stored) ?? [];
  // Older versions of the runtime have stored one JSON text.
  if (!head) return JSON.parse(stored);
  let end = head.length + Number(length);
  const { data, parts }: Main = JSON.parse(stored.slice(head.length, end));
  for (const [path, length] of parts) {
    const start = end;
    end += length;
    let record: AuthorValue = data;
    for (const name of path.slice(0, -1)) record = record[name];
    read_late(record, path.at(-1) as string, () => JSON.parse(stored.slice(start, start + length)));
  }
  if (end !== stored.length) throw new Error('The stored app data were cut short');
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
