/*
 * Checks the naming rules for pages and reusable elements, and the translation between names and
 * ids. run_app() installs a stub app as the global lib, and the functions under test read it from
 * there. A default app is set before each test, and a test that needs another one replaces it.
 */
import { beforeEach, expect, test } from 'vitest';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../../test/lib';
import * as name_maps from './name_maps';
import {
  generateUniqueBuiltInName,
  throw_if_invalid_page_name,
  validate_custom_name,
  validate_page_name,
} from './page_names';

interface Names {
  pages: string[];
  views: string[];
  customs: string[];
}

/** An app with things of these names, each with its name as id. */
function run_app({ pages = [], views = [], customs = [] }: Partial<Names>, has_mobile_app = true) {
  type Options = { sanitize_name_fn?: (name: string) => string };
  // Imitates the app's lookup: with a sanitizer both sides are compared in sanitized form, without
  // one the match is exact.
  const find = (names: string[]) => (name: string, options?: Options) => {
    const plain = options?.sanitize_name_fn ?? ((same: string) => same);
    const found = names.find((one) => plain(one) === plain(name));
    // The id equals the stored name, so a test can pass "about" as the page_id of the page
    // "about".
    return found ? { id: () => found } : null;
  };
  const app = {
    has_web_app: () => true,
    has_mobile_app: () => has_mobile_app,
    get_page_by_name: find(pages),
    get_mobile_view_by_name: find(views),
    get_custom_by_name: find(customs),
  };
  set_global_lib(lib_of({ app: () => app }));
}

beforeEach(() =>
  run_app({ pages: ['about', 'faq'], views: ['Home', 'Home1'], customs: ['header'] }),
);

const already = 'You already have a page, mobile view, or reusable element named';

// Columns are the typed name, the expected error and the accepted name. "My Page!" is lowercased,
// and the space and "!" each become "_", giving "my_page_". Errors quote the name as typed, so
// "About" clashes with "about" but keeps its capital.
test.each([
  ['My Page!', undefined, 'my_page_'],
  ['workflows', undefined, 'workflows'],
  ['', 'Please enter a page name', ''],
  [
    'Index',
    'Unfortunately, you can\'t name a page "Index" because it is a reserved name.\n        Please use a different name.',
    '',
  ],
  ['About', `${already} "About" in your app. Please use a different name.`, ''],
  ['header', `${already} "header" in your app. Please use a different name.`, ''],
  ...['version-2', 'api', 'workflow'].map((name) => [
    name,
    `Unfortunately, you can't name a page "${name}" because it is a reserved keyword on the Kestro platform. Please try a different name.`,
    '',
  ]),
] as Array<[string, string | undefined, string]>)('page name %j', (name, error, accepted) => {
  expect(validate_page_name({ name })).toEqual([error, accepted]);
});

test('a page keeps its name, and duplicates can be allowed, keywords never', () => {
  expect(validate_page_name({ name: 'about', page_id: 'about' })[1]).toBe('about');
  expect(validate_page_name({ name: 'about', allow_duplicates: true })[1]).toBe('about');
  // allow_duplicates skips just the check for taken names; the keyword patterns are still tested.
  expect(validate_page_name({ name: 'api', allow_duplicates: true })[1]).toBe('');
  expect(() => throw_if_invalid_page_name({ name: 'about' })).toThrow(already);
});

test('without a mobile app, the name of a leftover view is reserved', () => {
  run_app({ views: ['Home'] }, false);
  // The ten spaces identify the branch for leftover views, since the branch for protected names
  // indents by eight.
  expect(validate_page_name({ name: 'home' })[0]).toContain('it is a reserved name.\n          P');
  expect(validate_custom_name('Home')[0]).toContain('it is a reserved name. P');
});

test.each([
  ['Footer', undefined, 'Footer'],
  ['', 'Please enter a name', ''],
  ['faq', `${already} faq in your app, please use a different name`, ''],
  ['header', `${already} header in your app, please use a different name`, ''],
  [
    '404',
    'Unfortunately, you can\'t name a reusable element "404" because it is a reserved name. Please use a different name.',
    '',
  ],
])("a reusable element's name %j", (name, error, accepted) => {
  expect(validate_custom_name(name)).toEqual([error, accepted]);
});

test('a built-in name gets the first free number', () => {
  // "Home" and "Home1" are taken by views, so counting stops at 2; "Profile" is free and stays
  // without a number.
  expect(['Home', 'Profile'].map(generateUniqueBuiltInName)).toEqual(['Home2', 'Profile']);
});

test('names and ids are found through the indexes that ship with the app', () => {
  const indexes: Record<string, object> = {
    PageByName: { about: { id: 'bA', _path: '%p3.bA' } },
    MobileViewByName: { Home: { id: 'bH' } },
    CustomByNameV2: { header: { id: 'bC' } },
  };
  const derived = (name: string) => ({ content: () => indexes[name] });
  set_global_lib(lib_of({ derived }));
  expect([
    name_maps.page_name_to_id('about'),
    name_maps.page_id_to_name('bA'),
    name_maps.mobile_view_name_to_id('Home'),
    name_maps.mobile_view_id_to_name('bH'),
    name_maps.custom_name_to_id('header'),
    name_maps.custom_id_to_name('bC'),
  ]).toEqual(['bA', 'about', 'bH', 'Home', 'bC', 'header']);
  // "constructor" exists on any plain object by inheritance, but it is not an entry of the index.
  expect(name_maps.page_name_to_id('constructor')).toBe(undefined);
  expect(name_maps.mobile_view_id_to_name(null)).toBe(undefined);
});
