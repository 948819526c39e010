/*
 * Checks how places in an in-memory definition are found, read and cached, and what a missing
 * place answers. Each test builds its own root from a long-form definition, which is shrunk first,
 * so both long and stored paths can be tried. Several checks use toBe because a place must keep
 * the same node however it is reached.
 */
import { expect, test, vi } from 'vitest';
import { RuntimeJSON, VirtualJSON } from '.';
import { shrink_object } from './shrinks';

function root(definition: object, id_to_path: Record<string, string> = {}) {
  // The index is added after shrinking, so its keys and stored paths stay exactly as written.
  const stored = { ...shrink_object(definition), _index: { id_to_path } };
  return new RuntimeJSON(stored, null, null, null, 'shop', 'live');
}

/**
 * Two cases are built in: '%odd' is an author's name that looks like a stored one, and the
 * elements skip number 1.
 */
const definition = {
  pages: {
    bA: { id: 'bA', properties: { title: 'Home', '%odd': 1 }, elements: { 0: 'x', 2: 'y' } },
  },
};

test('places are found by name, by path in either form, and by id', () => {
  const app = root(definition, { bA: '%p3.bA' });
  const title = app.child('pages').child('bA').child('properties').child('title');
  expect(title.get()).toBe('Home');
  expect([title.name(), title.path(), title._path()]).toEqual([
    'title',
    'pages.bA.properties.title',
    '%p3.bA.%p.%t1',
  ]);
  expect(app.child_by_path('pages.bA.properties.title')).toBe(title);
  // Empty steps are skipped, so the doubled dot changes nothing and an empty path stays at the
  // node itself.
  expect(app.by_path('%p3..bA.%p.%t1')).toBe(title);
  expect(title.by_id('bA')).toBe(title.parent()?.parent());
  expect(app.by_path('')).toBe(app);
  expect(title.root()).toBe(app);
});

test('children are in order and read with long names', () => {
  const page = root(definition).child_by_path('pages.bA');
  expect(page.child('properties').child_names()).toEqual(['%odd', 'title']);
  expect(
    page
      .child('elements')
      .children()
      .map((node) => node.get()),
  ).toEqual(['x', undefined, 'y']);
  // The gap at 1 appears among the children as a place without a value, but the raw copy doesn't
  // gain an entry for it.
  expect(page.raw()).toEqual(definition.pages.bA);
});

test.each([
  ['a place below a missing place', 'pages.bB.properties.title', undefined],
  ['a place below a text', 'pages.bA.id.length', undefined],
  ['a member that every object has', 'pages.constructor', undefined],
  ['a stored null', 'gone', null],
])('%s does not exist', (_, path, value) => {
  // Nodes are created even for missing places, so a path can be followed to its end without
  // checks. A stored null also counts as missing, though get() still tells it from undefined.
  const node = root({ ...definition, gone: null }).child_by_path(path);
  expect(node.exists()).toBe(false);
  expect(node.ensure_exists()).toBe(null);
  expect(node.get()).toBe(value);
  expect(node.children()).toEqual([]);
});

test('an unknown id leads to a place that tells what was looked for', () => {
  const app = root(definition);
  // 'constructor' would be found on any plain object's prototype, so this id shows that the index
  // is read by own keys only.
  const missing = app.by_id('constructor');
  expect([missing.exists(), missing.id(), String(missing)]).toEqual([
    false,
    'constructor',
    'EmptyJSON<constructor>',
  ]);
  expect(String(missing.child('x'))).toBe('EmptyJSON<EmptyJSON<constructor>.child(x)>');
  expect(missing.child('x').root()).toBe(app);
});

test('an index is read without its markers', () => {
  const app = root({}, { bA: '%p3.bA', length: '1', __obj_marker__: 'x' });
  expect(app.read_index('id_to_path')).toEqual({ bA: '%p3.bA' });
  expect(app.raw_index('id_to_path', 'bA', 'more')).toBe(undefined);
});

test('what a place is asked to remember is worked out once, also when it is nothing', () => {
  const node = root(definition).child('pages');
  // The first result is null, and the second call must return it without running work again, which
  // a cache that tested for null would get wrong.
  const work = vi.fn((_, argument?: string) => (argument === 'a' ? null : argument));
  expect([node.smart_cache('key', work, 'a'), node.smart_cache('key', work, 'b')]).toEqual([
    null,
    null,
  ]);
  expect(work).toHaveBeenCalledExactlyOnceWith(node, 'a');
});

test('a value of our own can stand at a place, seen only by whoever holds its node', () => {
  const app = root(definition, { bA: '%p3.bA' });
  const page = app.child_by_path('pages.bA');
  const virtual = VirtualJSON(page, { properties: { title: 'Other' } });
  expect(virtual.child('properties').child('title').get()).toBe('Other');
  // The virtual node shares the page's path, but looking up an id from it leads back to the real
  // tree.
  expect([virtual.path(), virtual.by_id('bA')]).toEqual([page.path(), page]);
  expect(virtual.is_equal_to(page)).toBe(false);
  expect(app.child_by_path('pages.bA')).toBe(page);
});

test('a running definition refuses to be written', () => {
  expect(() => root(definition).child('pages').set({})).toThrow('read only');
});
