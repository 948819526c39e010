/*
 * Checks adding and deleting an author's colours and fonts against a small app whose settings live
 * in this file. What set_setting writes, get_public_setting reads back, so each step builds on the
 * one before, unless heard puts an older view in between. The shared state is emptied and the ids
 * start again at id0 before each test, and the expected ids rely on that.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../test/lib';
import { add_user_color_token, delete_user_color_token } from './color_tokens';
import type { StoredJSON } from './contracts/values';
import { with_value_at } from './editor_json/values';
import { add_user_font_token, delete_user_font_token } from './font_tokens';

const settings: Record<string, StoredJSON> = {};
/** What this author's editor knows of them, when that is less. */
let heard: typeof settings | undefined;
const [track, commit] = [vi.fn(), vi.fn()];

beforeEach(() => {
  heard = undefined;
  // Emptied key by key, since the constant object itself can't be replaced.
  for (const name of Object.keys(settings)) delete settings[name];
  vi.stubGlobal('vantor_analytics', { track });
  let count = 0;
  const app = {
    // An empty heard is not nullish, so it hides all settings and the answer is null.
    get_public_setting: (name: string) => (heard ?? settings)[name] ?? null,
    uid: () => `id${count++}`,
    set_setting: (_: boolean, name: string, value: StoredJSON) => {
      // Splitting 'color_tokens_user.default.id0' gives three keys, so one token is written and
      // its neighbours stay.
      with_value_at(settings, name.split('.'), value);
    },
    commit,
  };
  set_global_lib(lib_of({ app: () => app, appname: () => 'shop' }));
});

test.each([
  [
    'Color',
    'color_tokens_user',
    add_user_color_token,
    delete_user_color_token,
    { rgba: 'rgba(0,0,0,1)' },
  ],
  [
    'Font',
    'font_tokens_user',
    add_user_font_token,
    delete_user_font_token,
    { font_family: 'Lato' },
  ],
] as const)(
  'a deleted token of the kind %s keeps what it stands for, and those behind it move up',
  (type, setting, add, remove, value) => {
    // Gives Brand, Ink and Sky the ids id0 to id2 and the orders 0 to 2.
    for (const name of ['Brand', 'Ink', 'Sky']) add(name, 'of the shop');
    remove('default', 'id1');
    // No token has this id, so nothing may be written or reported; the last report checked below
    // is still that of id1.
    remove('default', 'id7');
    const token = (name: string, order: number, deleted = false) => ({
      ...value,
      name,
      description: 'of the shop',
      order,
      deleted,
    });
    expect(settings[setting]).toEqual({
      default: {
        id0: token('Brand', 0),
        id1: token('Ink (DELETED)', 1, true),
        id2: token('Sky', 1),
      },
    });
    // The report carries the name as it was before the deletion mark was added.
    expect(track).toHaveBeenLastCalledWith('Styles Variable Deleted', {
      app: 'shop',
      token: 'id1',
      variant: 'default',
      name: 'Ink',
      description: 'of the shop',
      type,
    });
  },
);

test('a colour stays that a colleague has added just before', () => {
  add_user_color_token('Sea', '');
  // From here on the editor knows of no tokens. If adding wrote the whole variant, Sea would be
  // lost.
  heard = {};
  add_user_color_token('Sky', '');
  expect(settings.color_tokens_user.default).toMatchObject({
    id0: { name: 'Sea' },
    id1: { name: 'Sky' },
  });
});
