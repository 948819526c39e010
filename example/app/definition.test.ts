import { expect, test } from 'vitest';
import { RuntimeJSON } from '@/lang/json';
import { definition as elements } from '../elements/definition.ts';
import { generate } from '../generate.ts';
import { definition } from './definition.ts';
import { ship } from './ship.ts';

test.each([
  ['the example', 'book_title', definition],
  ['a large app', 'book_title', generate(0.5)],
  ['the app of the element types', 'button_pressed', elements],
])(
  '%s ships with all its nodes in the index and reads back as it was written',
  (_, id, written) => {
    const { appjson } = ship(written);
    const root = new RuntimeJSON(appjson, null, null, null, appjson._id, appjson.app_version);
    const ids = Object.keys(root.raw_index('id_to_path'));
    expect(ids).toContain(id);
    expect(ids.filter((id) => root.by_id(id).id() !== id)).toEqual([]);
    const { _index, ...read } = root.raw();
    const { plugins: _plugins, ...app } = JSON.parse(JSON.stringify(written));
    expect(read).toEqual(app);
  },
);

test('phones get the app without the keys of its services', () => {
  const secure = { catalogue_secret: 'a key', mobile: { app_scheme: 'shop' } };
  const { appjson } = ship({ _id: 'shop', app_version: 'live', settings: { secure } });
  expect(appjson).toHaveProperty('settings', { secure: { mobile: secure.mobile } });
});
