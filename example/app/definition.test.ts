import { expect, test } from 'vitest';
import { RuntimeJSON } from '@/lang/json';
import { generate } from '../generate.ts';
import { definition } from './definition.ts';
import { ship } from './ship.ts';

test.each([
  ['the example', definition],
  ['a large app', generate(0.5)],
])('%s ships with all its nodes in the index and reads back as it was written', (_, written) => {
  const { appjson } = ship(written);
  const root = new RuntimeJSON(appjson, null, null, null, appjson._id, appjson.app_version);
  const ids = Object.keys(root.raw_index('id_to_path'));
  expect(ids).toContain('book_title');
  expect(ids.filter((id) => root.by_id(id).id() !== id)).toEqual([]);
  const { _index, ...read } = root.raw();
  expect(read).toEqual(JSON.parse(JSON.stringify(written)));
});
