import type { AuthorValue } from '@/lang/contracts/values';
import type { AppData } from '@/mobile/app_data';
import { get_or_make } from '@/u/shared/get_or_make';
import { is_plain_record, own } from '@/u/shared/k_object';

/*
 * How app data lie on the device: as their JSON text. A large app has hundreds of views, pages and data
 * types, and a start needs few of them. So the text begins with the places of these parts in it, and
 * each is read when somebody first asks for it. Where all elements are by their ids is long, too, and a
 * start asks for a few: such an index is stored in order, and read block by block.
 */
type Part = [path: string[], start: number, length: number, blocks?: Block[]];
/** Where in the part it begins. */
type Block = [first_name: string, start: number];

/** What is shorter is read with the rest. */
const LEAST_LENGTH = 500;
/** The names in a block of an index. */
const BLOCK_SIZE = 200;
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
    const blocks = is_record && levels === 0 && is_index(value) ? ([] as Block[]) : undefined;
    const text = blocks ? in_blocks(value as Index, blocks) : JSON.stringify(value);
    if (is_record && levels === 0 && text.length >= LEAST_LENGTH) {
      parts.push(blocks ? [path, length, text.length, blocks] : [path, length, text.length]);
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
  for (const [path, start, length, blocks] of parts) {
    let record: AuthorValue = data;
    for (const name of path.slice(0, -1)) record = record[name];
    const slice = (from: number, to: number) =>
      stored.slice(begin + start + from, begin + start + to);
    const read = () =>
      blocks ? read_in_blocks(slice, length, blocks) : JSON.parse(slice(0, length));
    read_late(record, path.at(-1) as string, read);
  }
  return data;
}

type Index = Readonly<Record<string, string>>;

function is_index(record: object): record is Index {
  const members = Object.values(record);
  return members.length > BLOCK_SIZE && members.every((member) => typeof member === 'string');
}

function in_blocks(index: Index, blocks: Block[]): string {
  const names = Object.keys(index).sort();
  const texts: string[] = [];
  let start = 1;
  for (let at = 0; at < names.length; at += BLOCK_SIZE) {
    const block = names.slice(at, at + BLOCK_SIZE);
    const members = JSON.stringify(Object.fromEntries(block.map((name) => [name, index[name]])));
    texts.push(members.slice(1, -1));
    blocks.push([names[at] as string, start]);
    start += members.length - 1;
  }
  return `{${texts.join()}}`;
}

/** The index as a record. Only who wants all of its names has it read as a whole. */
function read_in_blocks(
  slice: (from: number, to: number) => string,
  length: number,
  blocks: Block[],
): Index {
  const known = new Map<number, Index>();
  const find = (name: string | symbol) => {
    let [place, end] = [0, blocks.length];
    while (end - place > 1) {
      const middle = (place + end) >> 1;
      if ((blocks[middle] as Block)[0] <= String(name)) place = middle;
      else end = middle;
    }
    const read = () => {
      const [, start] = blocks[place] as Block;
      const [, next = length] = blocks[place + 1] ?? [];
      return JSON.parse(`{${slice(start, next - 1)}}`);
    };
    return own(get_or_make(known, place, read), String(name));
  };
  return new Proxy<Record<string, string>>(
    {},
    {
      get: (_, name) => find(name),
      has: (_, name) => find(name) !== undefined,
      getOwnPropertyDescriptor(_, name) {
        const value = find(name);
        if (value === undefined) return undefined;
        return { value, writable: true, enumerable: true, configurable: true };
      },
      ownKeys: () => Object.keys(JSON.parse(slice(0, length))),
    },
  );
}

/** Puts a member in its place that is made when it is first read. */
function read_late(record: object, name: string, make: () => unknown): void {
  const settle = (value: unknown) => {
    Object.defineProperty(record, name, { value, writable: true });
    return value;
  };
  Object.defineProperty(record, name, { get: () => settle(make()), set: settle });
}
