/*
 * Tests how preferences are kept, taken over from the cookie and reset, with a small imitation of
 * the browser's storage. Each import after a module reset stands for a newly loaded page.
 */
import { beforeEach, expect, test, vi } from 'vitest';

const page = vi.hoisted(() => {
  const entries = new Map<string, string>();
  const page = { entries, cookie: '' };
  Object.assign(globalThis, {
    window: globalThis,
    location: { href: 'http://localhost/' },
    document: {
      get cookie() {
        return page.cookie;
      },
      set cookie(text: string) {
        // Holds a single cookie. A text that expires it or leaves its value empty, as erasing
        // does, clears it.
        page.cookie = /expires=Thu, 01 Jan 1970|Max-Age=0|=;/i.test(text) ? '' : text;
      },
    },
    localStorage: {
      getItem: (key: string) => entries.get(key) ?? null,
      setItem: (key: string, value: string) => void entries.set(key, value),
    },
  });
  return page;
});

beforeEach(() => {
  // The settings module remembers values once read, so without a reset one test would see those of
  // another.
  vi.resetModules();
  page.entries.clear();
  page.cookie = '';
});

const settings = () => import('./editor_settings');

test('preferences outlast the page, and null brings the default back', async () => {
  const first = await settings();
  expect(first.get_setting('grid_step')).toBe(60);
  first.write('grid_step', 20);
  first.write('show_grid', true);
  first.write('show_grid', null);
  expect(first.get_setting('show_grid')).toBe(false);
  vi.resetModules();
  expect((await settings()).get_setting('grid_step')).toBe(20);
});

// The second text is valid JSON but no record, the third can't be parsed; both end at the default.
test.each([
  ['{"dark_mode":true}', true],
  ['null', false],
  ['{"dark', false],
])('what stood in the cookie %s moves, once', async (text, expected) => {
  page.cookie = `kestro_editor_settings=${text}`;
  expect((await settings()).get_setting('dark_mode')).toBe(expected);
  expect(page.cookie).toBe('');
});

test('a damaged record counts as none', async () => {
  page.entries.set('kestro_editor_settings', '{"dark');
  const { get_setting, write } = await settings();
  write('dark_mode', true);
  expect(get_setting('dark_mode')).toBe(true);
});
