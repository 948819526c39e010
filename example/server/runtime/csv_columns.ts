import { apply_default_fields } from '@/core/core_actions/utilities/generic_actions_utilities';
import { dehydrate_tree } from '@/db/hydrate';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { UserError } from '@/u/shared/errors';
import type { Fields } from '../data/store.ts';

/** A line of the file, with its number there: a quoted text may go on for several. */
export interface Line {
  number: number;
  cells: string[];
}

/** Gives what a cell says as a value; nothing for one that says something else. */
type Read = (text: string) => AuthorValue;

interface Column {
  at: number;
  label: string;
  field: string;
  type: KtypeObject;
  read: Read;
}

/** What "Download data as CSV" writes beside the fields. Things that are made anew get their own. */
const SET_BY_SERVER = [
  ...['_id', 'Created Date', 'Modified Date', 'Created By', 'Created By - email', 'Slug'],
  ...['unique id', 'Creation Date', 'Modified Date', 'Creator'],
];

export const fault_in = (line: number, fault: string) =>
  new UserError('INVALID_FILE', `Line ${line}: ${fault}`);

/** Makes the fields of a thing of a line. The whole file tells how its dates and numbers are written. */
export function reader_of_lines(type_id: string, [head, ...lines]: Line[]): (line: Line) => Fields {
  const columns = head ? columns_of(type_id, head, lines) : [];
  const initial_values = columns.map(({ field }) => ({ key: field, value: null }));
  const whole = apply_default_fields('initial_values', type_id, { initial_values });
  const defaults = (Object.values(whole.initial_values) as AuthorValue[])
    .filter(({ value }) => value !== null)
    .map(({ key, value }) => [key, dehydrate_tree(value)]);

  return ({ number, cells }) => {
    if (cells.slice(head?.cells.length).some(Boolean)) {
      throw fault_in(number, 'it has more columns than the first line');
    }
    const fields: Fields = Object.fromEntries(defaults);
    for (const { at, label, field, type, read } of columns) {
      const text = cells[at] ?? '';
      if (!text.trim()) continue;
      const value = read(text);
      if (value === null || value === undefined) {
        throw fault_in(number, `“${text}” can't be read as ${type.display()} (${label})`);
      }
      fields[field] = dehydrate_tree(value);
    }
    return fields;
  };
}

/** They are named as fields are, or by their captions. */
function columns_of(type_id: string, { number, cells }: Line, lines: Line[]): Column[] {
  const fields: AuthorValue[] = ktypes.get(type_id).custom_type()?.fields() ?? [];
  const known = fields.filter((field) => !field.deleted());
  return cells.flatMap((cell, at): Column[] => {
    const label = cell.trim();
    const field =
      known.find((one) => one.name() === label) ?? known.find((one) => one.display() === label);
    if (field) {
      const type = ktypes.get(field.ktype());
      const texts = () => lines.map((line) => line.cells[at] ?? '');
      return [{ at, label, field: field.name(), type, read: reader_of(type, texts) }];
    }
    const is_empty = !label && lines.every((line) => !line.cells[at]);
    if (is_empty || SET_BY_SERVER.includes(label)) return [];
    throw fault_in(number, `there is no field “${label}”`);
  });
}

function reader_of(type: KtypeObject, texts: () => string[]): Read {
  if (type.is_list()) {
    const read = reader_of(type.inner() as KtypeObject, () => texts().flatMap(items_of));
    return (text) => {
      const items = items_of(text).map(read);
      return items.includes(null) ? null : items;
    };
  }
  const id = type.id();
  if (['text', 'image', 'file'].includes(id)) return (text) => text;
  if (id === 'number') return number_reader(texts());
  if (id === 'date') return date_reader(type, texts());
  if (type.custom_type()) return thing_reader(type);
  if (id === 'boolean' || type.option_set()) return (text) => type.from_human(text.trim());
  return () => null;
}

/** As lists are downloaded: a text may have a comma of its own. */
const items_of = (text: string): string[] => text.split(' , ');

/** Many lines may lead to the same one. */
function thing_reader(type: KtypeObject): Read {
  const known = new Map<string, boolean>();
  const db = or_throw().db_instance();
  return (text) => {
    const id = text.trim();
    const is_there = known.get(id) ?? db.get(id)._type() === type.id();
    known.set(id, is_there);
    return is_there ? db.get(id) : null;
  };
}

/** "1,234.5", "1.234,5" and "1 234,5 €" are one number. */
function number_reader(texts: string[]): Read {
  const mark = decimal_mark(texts);
  const [point, group] = mark === ',' ? [',', '\\.'] : ['\\.', ','];
  const number = new RegExp(
    `^([-+]?)(\\d+|\\d{1,3}(?:${group}\\d{3})+)?(?:${point}(\\d+))?(e[-+]?\\d+)?(%?)$`,
    'i',
  );
  return (text) => {
    const found = number.exec(text.replace(/[\s'’\p{Sc}]/gu, '').replace('−', '-'));
    if (!found) return null;
    const [, sign = '', whole = '', rest = '', power = '', percent] = found;
    if (!whole && !rest) return null;
    const shift = percent ? `e${Number(power.slice(1)) - 2}` : power;
    return Number(`${sign}${whole.replace(/\D/g, '') || 0}.${rest || 0}${shift}`);
  };
}

/** What no group of three digits follows parts the fraction; else it is as the app's language writes. */
function decimal_mark(texts: string[]): string {
  for (const text of texts) {
    const found = /[.,]\d+(?=\D*$)/.exec(text)?.[0];
    if (!found) continue;
    const [mark = '', ...digits] = found;
    const other = mark === ',' ? '.' : ',';
    const whole = text.slice(0, text.lastIndexOf(mark));
    if (whole.includes(mark)) return other;
    if (digits.length !== 3 || whole.includes(other) || /^\D*0?$/.test(whole)) return mark;
  }
  return or_throw().locale().decimal_separator;
}

/** Half of the world writes 31/12, the other half 12/31; a column does it in one way. */
function date_reader(type: KtypeObject, texts: string[]): Read {
  const has_day_first = texts.some((text) => /^\s*(1[3-9]|2\d|3[01])\/\d/.test(text));
  return (text) =>
    type.from_human(has_day_first ? text.replace(/^\s*(\d+)\/(\d+)\//, '$2/$1/') : text.trim());
}
