import type { KtypeObject } from '@/lang/contracts/ktype';
import type { Message } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_custom_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { error } from '@/logger';
import { run_once } from '@/u/shared/async/autorun';
import { type PromiseClass, promise_array } from '@/u/shared/async/k_async';
import { json_to_csv } from '@/u/shared/json_to_csv';
import core_actions_consts from './core_actions_consts';

type Row = Record<string, AuthorValue>;

/** Things read at a time, so that a page waits for its own data only. */
const PAGE = 100;
/** Seconds that the list, and a page of it, may take to load. */
const LIST_TIMEOUT = 120;
const PAGE_TIMEOUT = 600_000;

const separators: ReadonlyMap<string, string> = new Map([
  ...Object.entries(core_actions_consts.csv_separators),
  ['tab', '\t'],
]);

/** A list of things as the text of a table. */
export function csv_of(properties: AuthorValue): PromiseClass<string> {
  const { data_type, data_source, separator, show_labels, use_quotes } = properties;
  const columns = columns_of(ktypes.get(data_type), properties.hide_some_fields);
  return run_once(LIST_TIMEOUT, () => data_source?.all().length ?? 0)
    .then<Row[][]>((length: number) => {
      const starts = Array.from({ length: Math.ceil(length / PAGE) }, (_, page) => page * PAGE);
      const read = (start: number) => (): Row[] =>
        data_source
          .get_children(start, PAGE)
          .map((thing: AuthorValue) => row_of(thing, columns, properties));
      return promise_array(starts.map((start) => run_once(PAGE_TIMEOUT, read(start))));
    })
    .then((pages) =>
      json_to_csv(pages.flat(), separators.get(separator) ?? ',', !!show_labels, !!use_quotes),
    );
}

function columns_of(type: KtypeObject, hidden?: string | null): Message[] {
  const left_out: string[] = hidden ? JSON.parse(hidden) : [];
  return names_of(type)
    .filter((name) => !left_out.includes(name))
    .map((name) => type.get_message(name));
}

function names_of(type: KtypeObject): string[] {
  const id = type.id();
  if (id !== 'user' && !is_custom_type(id)) return type.get_messages().map((one) => one.name());
  const fields: AuthorValue[] = type.custom_type().fields();
  return [
    ...fields.filter((field) => !field.deleted()).map((field) => field.name()),
    ...['Created Date', 'Modified Date', '_id', 'Slug'],
    id === 'user' ? 'email' : 'Created By',
  ];
}

/** All rows have the same labels: the first row's make the header. */
function row_of(thing: AuthorValue, columns: Message[], properties: AuthorValue): Row {
  const { date_formatting, custom_format, use_caption_labels } = properties;
  const format = date_formatting === 'custom' ? custom_format : date_formatting;
  const row: Row = {};
  for (const column of columns) {
    const value = column.evaluate(thing);
    const label = use_caption_labels ? column.description(undefined, true) : column.name();
    row[label] = text_of(value, column, format);
    if (column.name() === 'Created By') row['Created By - email'] = value?.get_email() ?? '';
  }
  return row;
}

function text_of(value: AuthorValue, column: Message, date_formatting: string): string {
  if (value == null) return '';
  const type = column.ret_ktype();
  if (!type.has_export_to_string()) {
    error('Tried to display a value in DownloadAsCSV but no export_to_string for this value', {
      ktype_id: type.id(),
    });
    return '';
  }
  const text = type.export_to_string(value, {
    option_show_if_deleted: false,
    custom_use_primary_field: false,
    booleans_yes_no: false,
    always_return_text: true,
    date_formatting,
  });
  return text instanceof Date ? text.toISOString() : text;
}
