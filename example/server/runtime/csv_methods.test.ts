/*
 * Uploads small CSV files through a one-step workflow and checks which dishes the store then
 * holds, or which message the run ends with. `upload` opens a new world for each file, so no case
 * sees another's dishes. Good files come first; the last test takes faulty ones, which may leave
 * no dish behind, not even from their good lines.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test } from 'vitest';
import { HYDRATE_STRING } from '@/constants/hydration';
import { call, open_server_world } from '../../../test/server_world.ts';
import { actions, workflow } from '../../../test/workflows.ts';
import { value } from '../../app/stored_forms.ts';
import { keep_file } from '../files/files.ts';

const field = (display: string, type: string, more = {}) => ({ display, value: type, ...more });
/**
 * A column may be headed by a field's key or its caption: the first test uses `cost_number`, later
 * ones `cost`. No file has a column for `stars`, so it shows that a default is filled in.
 */
const user_types = {
  dish: {
    display: 'dish',
    fields: {
      name_text: field('name', 'text'),
      cost_number: field('cost', 'number'),
      since_date: field('since', 'date'),
      hot_boolean: field('hot', 'boolean'),
      tags_list_text: field('tags', 'list.text'),
      with_custom_dish: field('with', 'custom.dish'),
      stars_number: field('stars', 'number', { default_val: 3 }),
    },
    privacy_role: { everyone: { permissions: { view_all: true, search_for: true } } },
  },
};
/**
 * The `with` column names a dish by its id, so this one has to be stored before the upload.
 */
const bread = '1700000000000x111111111111111111';
const chosen = (param_id: string) => value('CurrentWorkflowItem', { param_id });
const parameters = { 0: { param_id: 'file', ktype_id: 'file' } };

/** Gives what the server has made of the file, or why it has not. */
async function upload(content: string | Uint8Array, separator = 'comma', elsewhere?: string) {
  const upload_all = { data_type: 'custom.dish', separator, file: elsewhere ?? chosen('file') };
  const steps = actions(['UploadCSVData', upload_all]);
  const server = open_server_world({
    user_types,
    workflows: { tap: workflow('ButtonClicked', { parameters }, steps) },
  });
  const { store } = server;
  store.write([{ id: bread, type: 'custom.dish', changes: { name_text: 'Bread' } }]);
  const file = keep_file(store, 'dishes.csv', 'text/csv', Buffer.from(content));
  const { outcomes } = await server.start([call('tap', { current_wf_params: { file } })]);
  const things = store.things('live', 'custom.dish').filter(({ id }) => id !== bread);
  const fault = outcomes[0].error?.args.display;
  return { fault, things: things.map(({ data }) => data) };
}

test('each line becomes a thing, as the file was downloaded', async () => {
  // A list is parted at a comma with a space on both sides, so `new , a, b` gives `new` and `a,
  // b`. The server sets `_id` and `Created Date` itself, so `x` and `y` are passed over.
  const { things, fault } = await upload(
    [
      'name_text,cost_number,since_date,hot_boolean,tags_list_text,with_custom_dish,_id,Created Date',
      `"Soup, ""hot""\nof the day","4.5","Jan 5, 2026 3:04 pm","true","new , a, b","${bread}","x","y"`,
      '',
      '"Tea","","","false","","","",""',
    ].join('\n'),
  );
  expect(fault).toBe(undefined);
  expect(things).toHaveLength(2);
  expect(things.find((one) => one?.name_text !== 'Tea')).toMatchObject({
    name_text: 'Soup, "hot"\nof the day',
    cost_number: 4.5,
    since_date: Date.UTC(2026, 0, 5, 15, 4),
    hot_boolean: true,
    tags_list_text: ['new', 'a, b'],
    with_custom_dish: HYDRATE_STRING + bread,
    stars_number: 3,
  });
  const tea = things.find((one) => one?.name_text === 'Tea');
  expect(tea).toMatchObject({ hot_boolean: false, stars_number: 3 });
  // An empty cell leaves its field out instead of storing 0.
  expect(tea).not.toHaveProperty('cost_number');
});

test('things stand in the order of their lines, the newest first or last', async () => {
  const names = Array.from({ length: 500 }, (_, at) => `dish ${at}`);
  const { things } = await upload(['name', ...names].join('\n'));
  // They come in the order of their ids, which decides where dates are the same.
  expect(things.map((one) => one?.name_text)).toEqual(names);
  // With one creation date for all 500, a sort by date leaves their order to the ids.
  expect(new Set(things.map((one) => one?.['Created Date'])).size).toBe(1);
});

// A column's own texts tell how it is written. In `1.234,50 €` two digits follow the comma, so it
// parts the fraction. `12,5%` is 12.5 shifted by two places, 0.125. In `31/12/2025` 31 can't be a
// month, so the day comes first.
test.each([
  ['of England', 'comma', 'name,cost,since', 'Tea,"£1,234.50",31/12/2025', 1234.5],
  ['of Germany', 'semicolon', 'name;cost;since', 'Tea;1.234,50 €;31.12.2025', 1234.5],
  ['of Switzerland', 'tab', 'name\tcost\tsince', 'Tea\t1’234.5\t2025-12-31', 1234.5],
  ['with shares', 'pipe', 'name|cost|since', 'Tea|12,5%|12/31/2025', 0.125],
])('numbers and dates of a spreadsheet %s', async (_, separator, head, line, cost_number) => {
  const { things, fault } = await upload(`${head}\r\n${line}\r\n`, separator);
  expect(fault).toBe(undefined);
  expect(things).toMatchObject([
    { name_text: 'Tea', cost_number, since_date: Date.UTC(2025, 11, 31) },
  ]);
});

// In latin1 the é is the single byte 0xE9, which is not valid UTF-8 at the end of a text.
test.each([
  ['Windows', Buffer.from('name\nCafé', 'latin1')],
  ['Unicode of two bytes', Buffer.from('\ufeffname\nCafé', 'utf16le')],
  ['Unicode with a mark', Buffer.from('\ufeffname\nCafé')],
])('a file in the encoding of %s', async (_, content) => {
  expect((await upload(content)).things).toMatchObject([{ name_text: 'Café' }]);
});

test('a file that is kept elsewhere, at an address of the author', async () => {
  // Both answers have the same body, so only the status 404 can make the second upload fail.
  const store = createServer(({ url }, reply) =>
    reply.writeHead(url === '/dishes.csv' ? 200 : 404).end('name\nTea'),
  );
  await new Promise<void>((resolve) => store.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(store.address() as AddressInfo).port}`;
  expect((await upload('', 'comma', `${address}/dishes.csv`)).things).toHaveLength(1);
  const { fault } = await upload('', 'comma', `${address}/gone.csv`);
  expect(fault).toBe('The file can not be read');
  store.close();
});

test.each([
  ['a value', 'name,cost\n"a\nb",1\nTea,much', "Line 4: “much” can't be read as number (cost)"],
  ['two ways to write numbers', 'cost\n"1,5"\n1.5', "Line 3: “1.5” can't be read as number (cost)"],
  ['a thing', 'with\nnone', "Line 2: “none” can't be read as dish (with)"],
  ['a column', 'name,price\nTea,1', 'Line 1: there is no field “price”'],
  ['too many columns', 'name\nTea,1', 'Line 2: it has more columns than the first line'],
  ['a quotation mark', 'name\nTea\n"Soup', 'Line 3: a quotation mark is missing, or one too many'],
  [
    'more than the memory bears',
    `name\n${'a\n'.repeat(2e5)}`,
    'The file is too large. Please upload it in parts.',
  ],
  ['nothing', '', 'The file is empty'],
])('no line counts where one has a fault: %s', async (_, content, told) => {
  expect(await upload(content)).toEqual({ fault: told, things: [] });
});
