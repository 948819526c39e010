import { beforeAll, expect, test } from 'vitest';
import { set_global_lib } from '@/lib';
import { Location } from '@/locations';
import { lib_of } from '../../../test/lib';
import { get_page_thing_id, page_has_a_thing } from './page_thing';

const id = '1700000000000x123456789012345678';

beforeAll(() => {
  set_global_lib(
    lib_of({
      appname: () => 'shop',
      app_version: () => 'live',
      app: () => ({ get_page_by_name: () => null }),
    }),
  );
});

test.each([
  { path: `item/${id}`, thing: id, in_path: true },
  { path: `item/red-shoes-${id}`, thing: id, in_path: true },
  { path: 'item/red%20shoes', thing: 'red%20shoes', in_path: true },
  { path: `item?id=${id}`, thing: id, in_path: false },
  { path: 'item?id=sample:shoe', thing: 'sample:shoe', in_path: false },
  { path: 'item?id=shoe', thing: null, in_path: false },
  { path: 'item', thing: null, in_path: false },
])('the page $path is about $thing', ({ path, thing, in_path }) => {
  const location = new Location(`https://shop.example/${path}`);
  expect(get_page_thing_id(location)).toBe(thing);
  expect(page_has_a_thing(location)).toBe(in_path);
});
