/*
 * Turns a file of separated values into things of one of the app's types. The text is read or
 * downloaded, then taken apart piece by piece, and each line after the head gives the data of one
 * thing. These are staged in the host under one batch, which is taken only when the last piece is
 * there; a failure on the way drops it, so no half of a file stays behind.
 */
import { finished } from 'node:stream/promises';
import { type CsvError, parse } from 'csv-parse';
import { is_custom_type } from '@/lang/ktype_ids';
import { or_throw } from '@/lib';
import { OwnerError, UserError } from '@/u/shared/errors';
import { UUID } from '@/u/shared/ids';
import { fault_in, type Line, reader_of_lines } from './csv_columns.ts';
import type { ServerMethods, Step } from './methods.ts';
import { text_of_bytes } from './text_of_bytes.ts';

const SEPARATORS: Record<string, string> = { comma: ',', semicolon: ';', tab: '\t', pipe: '|' };

/** Characters that are taken apart, and lines that are read, before others have their turn. */
const LONGEST_PIECE = 100_000;
const PIECE = 200;

/** Two characters are a line already, whose thing takes a thousand times the room: as much as twenty cells. */
const MOST_CELLS = 3_000_000;
const CELLS_OF_LINE = 20;

const turn_of_others = () => new Promise<void>((resolve) => setTimeout(resolve));

async function lines_of(text: string, delimiter: string): Promise<Line[]> {
  const lines: Line[] = [];
  let cells = 0;
  const parser = parse({ delimiter, info: true, relax_column_count: true, skip_empty_lines: true });
  parser.on('data', ({ record, info }: { record: string[]; info: { lines: number } }) => {
    // A line of two cells counts 22, so the limit is passed after some 136,000 such lines. Lines
    // with only empty cells count too, though they are not kept.
    cells += record.length + CELLS_OF_LINE;
    const breaks = record.reduce((sum, cell) => sum + (cell.match(/\r\n|\r|\n/g)?.length ?? 0), 0);
    // A row has room for more cells than it holds.
    if (record.some(Boolean)) lines.push({ number: info.lines - breaks, cells: record.slice() });
  });
  const end = finished(parser);
  // A fault can come while the loop still waits for its turn, and without a handler it would be an
  // unhandled rejection. The await below gets the same error.
  end.catch(() => {});
  for (let at = 0; at < text.length && !parser.errored; at += LONGEST_PIECE) {
    parser.write(text.slice(at, at + LONGEST_PIECE));
    await turn_of_others();
    if (cells <= MOST_CELLS) continue;
    throw new UserError('INVALID_FILE', 'The file is too large. Please upload it in parts.');
  }
  if (!parser.errored) parser.end();
  await end.catch((error: CsvError) => {
    throw fault_in(Number(error.lines), 'a quotation mark is missing, or one too many');
  });
  return lines;
}

/** Of a file that is kept elsewhere. */
async function download(address: string): Promise<string> {
  const url = address.replace(/^\/\//, 'https://');
  const { statusCode, body } = await or_throw().http_request({ url, encoding: null });
  if (statusCode === 200) return text_of_bytes(body as Uint8Array);
  throw new UserError('INVALID_FILE', 'The file can not be read');
}

/** Makes a thing of each line. Nobody sees them before all of them are there. */
async function stage(text: string, { properties, host, meanwhile }: Step) {
  const { data_type, separator } = properties;
  // An unknown separator counts as a comma. A head without lines is no fault: the list is then
  // empty.
  const [head, ...lines] = await lines_of(text, SEPARATORS[separator] ?? ',');
  if (!head) throw new UserError('INVALID_FILE', 'The file is empty');
  const read = await meanwhile(() => reader_of_lines(data_type, [head, ...lines]));
  // Where dates are the same, lists go by the ids.
  const ids = lines.map(() => UUID()).sort();
  const now = Date.now();
  const batch = UUID();
  try {
    for (let at = 0; at < lines.length; at += PIECE) {
      const piece = lines.slice(at, at + PIECE);
      const things = await meanwhile(() =>
        piece.map((line, index) => {
          const _id = ids[at + index] as string;
          const data = or_throw().db_instance().get_new_object_data(data_type, _id);
          // Later entries win: what the line gives replaces defaults and dates, and the id comes
          // last, so that no column can replace it and the returned ids fit the things.
          return { ...data, 'Created Date': now, 'Modified Date': now, ...read(line), _id };
        }),
      );
      host.stage(batch, data_type, things);
      await turn_of_others();
    }
  } catch (error) {
    host.drop_staged(batch);
    throw error;
  }
  return { batch, ids };
}

export const csv_methods: ServerMethods = {
  upload_csv_data(step) {
    const { properties, host, ask, wait } = step;
    const { data_type, file } = properties;
    if (!is_custom_type(data_type)) {
      throw new OwnerError('upload_csv_data', { display: 'Must set a type of thing' });
    }
    if (!file) throw new UserError('INVALID_FILE', 'There is no file');
    const text = ask('read_file', String(file)) ?? wait('the file', () => download(String(file)));
    const { batch, ids } = wait('the things of its lines', () => stage(text, step));
    host.take_staged(batch);
    return or_throw().db_instance().static_list_from_ids(data_type, ids);
  },
};
