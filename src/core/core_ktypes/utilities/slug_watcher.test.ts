import '@/mobile/prelude';
import { expect, test } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { Location } from '@/locations';
import { Box, wait_for_updates } from '@/u/shared/async/autorun';
import { user_types } from '../../../../example/app/data.ts';
import type { MemoryDB } from '../../../../test/memory_db.ts';
import { open_world } from '../../../../test/world.ts';
import { create_slug_watcher } from './slug_watcher';

const emma = '1700000000020x000000000000000001';
const walden = '1700000000020x000000000000000002';
const settle = () => new Promise<void>((resolve) => wait_for_updates(resolve));

class PageLocation extends Location {
  set_url_without_refresh({ url }: { url: string }) {
    this.base_url = url;
  }
}

test('the address of a page follows the slug of its thing', async () => {
  const location = new PageLocation('https://shop.example/book/emma?edition=2');
  const page_thing = Box<AuthorValue>(null);
  const properties = { readable_field: 'title_text' };
  const book_page = { id: 'book_page', name: 'book', type: 'Page', properties };
  open_world({
    app: { user_types, pages: { book_page } },
    definitions: { 'Element:Page': { field_names: { readable_field: {} } } },
    lib: { location: location as never, pageparam: { get: page_thing } as never },
  });
  const db = or_throw().db_instance() as unknown as MemoryDB;
  db.add('custom.book', {
    [emma]: { title_text: 'Emma', Slug: 'emma' },
    [walden]: { title_text: 'Walden: Life in the Woods', Slug: 'walden' },
  });
  create_slug_watcher();
  const rename = async (id: string, slug: string | null) => {
    db.get(id).child('Slug').set(slug);
    await settle();
    return location.base_url;
  };

  page_thing(db.get(emma));
  // Given a string, toMatch looks for it as plain text, so the question mark needs no escape.
  expect(await rename(emma, 'emma-woodhouse')).toMatch('/book/emma-woodhouse?edition=2');

  page_thing(db.get(walden));
  await settle();
  expect(location.base_url).toMatch('/book/walden?');
  // Emma is no longer the page's thing, so a change to her slug must leave the address alone.
  expect(await rename(emma, 'emma')).toMatch('/book/walden?');
  expect(await rename(walden, null)).toMatch(`/book/walden-life-in-the-woods-${walden}?`);
  // The null slug ended the watching, so a later slug isn't picked up and the address keeps the
  // id.
  expect(await rename(walden, 'walden')).toMatch(`-${walden}?`);
});
