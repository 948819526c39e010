/*
 * Checks that search and admin clients are cached per app name, and when a new one replaces the
 * cached one.
 */
import { expect, test } from 'vitest';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../test/lib';
import { get_admin_client, get_search_client } from './algolia_client';

test('each app keeps its clients; an admin client is new unless the old one is asked for', () => {
  let appname = 'shop';
  // Answers with app name and key, such as "shop algolia_application_id", so a client's appId
  // shows whose settings it got.
  const setting = (path: string) => `${appname} ${path.split('.')[1]}`;
  const app = {
    appname: () => appname,
    get_public_setting: setting,
    get_private_setting: setting,
  };
  set_global_lib(lib_of({ app: () => app }));

  const client = get_search_client();
  expect(client.appId).toBe('shop algolia_application_id');
  expect(get_search_client()).toBe(client);
  const fresh = get_search_client(true);
  expect(fresh).not.toBe(client);

  const admin = get_admin_client();
  expect(get_admin_client(false)).toBe(admin);
  // Only an explicit false reuses the admin client; null opens another.
  expect(get_admin_client(null)).not.toBe(admin);

  appname = 'blog';
  expect(get_search_client().appId).toBe('blog algolia_application_id');
  appname = 'shop';
  // The refreshed client had replaced the first one for "shop", and "blog" did not disturb it.
  expect(get_search_client()).toBe(fresh);
});
