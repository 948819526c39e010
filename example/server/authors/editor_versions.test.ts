/*
 * Checks how edits by authors, the app's file and the store work together across restarts. Most
 * tests open a store, start the versions on it, edit "test" or "live", and start again on the same
 * store with the same file or a changed one. They then compare what is served, what editors read
 * and what counts as unpublished or disputed. Files are written with long keys such as "elements",
 * edits with short ones such as "%el". The last test needs no store and looks at piece_at alone.
 */
import { expect, test } from 'vitest';
import { open_store, type Store } from '../data/store.ts';
import { type Path, piece_at, value_at } from './editor_places.ts';
import { editor_versions } from './editor_versions.ts';
import { app_versions } from './versions.ts';

/**
 * Tests that pass one store to several starts rely on the fixed _id: under another one the edits
 * would not be found again. Members of more come last, so they win over the ones before them.
 */
const shop = (motto: string, more = {}) => ({
  _id: 'shop',
  app_version: 'live',
  _index: { issues: {} },
  plugins: {},
  settings: { motto, secure: { token: 'secret' }, ...more },
});

/** As it is after a restart: the store is all that is left. */
async function start(store: Store, motto: string, more = {}) {
  // The order matters: the edited versions are built on the served ones, over the same store.
  // Another motto or other settings at a second start stand for a file that has changed in
  // between.
  const served = app_versions(store, shop(motto, more));
  const edited = editor_versions(store, served);
  await edited.ready();
  // Reads the edited version, not the served one, so paths have short keys. A place that is
  // missing gives null.
  const read = (name: 'test' | 'live', ...path: string[]) =>
    value_at(edited.version(name).stored, path);
  return { served, edited, read };
}

test('half an edit keeps nobody from opening the editor again', async () => {
  const store = open_store();
  const first = await start(store, 'Shop');
  // A null inside the data stays where it is, as only a null for the edited place itself removes
  // something. So "order" is there without a definition, and the next start has to cope with it.
  // The new _id must not reach what is served.
  first.edited.change('live', [
    { path: ['user_types'], data: { order: null } },
    { path: ['api'], data: { a: { id: 'a' }, b: null } },
    { path: ['_id'], data: 'other' },
  ]);
  expect(first.served.definition._id).toBe('shop');
  first.served.publish({ ...first.served.definition, note: 20 });
  const second = await start(store, 'Shop');
  expect(second.read('live', 'user_types')).toEqual({ order: null });
  // The edit fills the empty type, and what is served has it with the long key: "%d" has become
  // "display".
  second.edited.change('live', [{ path: ['user_types', 'order'], data: { '%d': 'Order' } }]);
  expect(second.served.definition.user_types).toEqual({ order: { display: 'Order' } });
});

test('a deleted data type does not come back without its privacy roles', async () => {
  const { edited, read } = await start(open_store(), 'Shop');
  const type = ['user_types', 'pay'];
  const write = (data: unknown, ...path: string[]) =>
    edited.change('live', [{ path: [...type, ...path], data }]);
  const roles = { everyone: { permissions: {} } };
  const whole = { '%d': 'Pay', privacy_role: roles };
  write('Pay', '%d');
  write(roles, 'privacy_role');
  expect(read('live', ...type)).toEqual(whole);
  // From here on the type is deleted. The name written next comes from an editor that still shows
  // it; if that made the type again, it would have a name but no roles. Only a write of the whole
  // type brings it back.
  write(null);
  write('Salary', '%d');
  expect(read('live', ...type)).toBeNull();
  // Its author takes the deletion back.
  write(whole);
  write('Salary', '%d');
  expect(read('live', ...type)).toEqual({ ...whole, '%d': 'Salary' });
});

test('a data type keeps its fields and roles when a second author makes one of the same name', async () => {
  const { edited, read } = await start(open_store(), 'Shop');
  const write = (data: unknown) => edited.change('live', [{ path: ['user_types', 'pay'], data }]);
  const whole = { '%d': 'Pay', fields: { sum: { '%d': 'sum' } }, privacy_role: { everyone: {} } };
  write(whole);
  // With empty fields the write changes the name and leaves fields and roles alone, as an author
  // who makes a type does not know that it exists.
  write({ '%d': 'PAY', fields: {} });
  expect(read('live', 'user_types', 'pay')).toEqual({ ...whole, '%d': 'PAY' });
  // With a field in it the same write replaces the type as a whole: "sum" and the roles are gone.
  write({ '%d': 'Pay', fields: { tax: { '%d': 'tax' } } });
  expect(read('live', 'user_types', 'pay')).toEqual({
    '%d': 'Pay',
    fields: { tax: { '%d': 'tax' } },
  });
});

/** Steps by their texts: an id, and what stands behind it. */
const steps = (...texts: string[]) =>
  Object.fromEntries(texts.map((text, at) => [at, { id: text[0], text: text.slice(1) }]));

// In each row the author saw a, b, c. The columns are the steps as they are now, the path below
// them, the data he sends and the steps expected. In the first row he edits position 2, which was
// c to him; c is at 1 now, so the edit lands there and d stays untouched. In the last row he turns
// the order round while a colleague has removed b, added d after a and edited c: b stays away, d
// still follows a, and c keeps its new text.
test.each<[string, string[], Path, unknown, string[]]>([
  ['edits a step that has moved', ['b', 'c', 'd'], ['2', 'text'], '!', ['b', 'c!', 'd']],
  ['edits a step that is gone', ['b'], ['2', 'text'], '!', ['b']],
  [
    'edits a step as a colleague does',
    ['a', 'b?', 'c'],
    [],
    steps('a', 'b!', 'c'),
    ['a', 'b!', 'c'],
  ],
  ['removes a step beside an edited one', ['a', 'b?', 'c'], [], steps('b', 'c'), ['b?', 'c']],
  [
    'adds a step as a colleague does',
    ['a', 'b', 'c', 'd'],
    ['3'],
    { id: 'e', text: '' },
    [...'abcde'],
  ],
  ['removes all steps', ['d', 'a', 'b', 'c'], [], null, ['d']],
  ['moves a step', ['a', 'd', 'c!'], [], steps('c', 'b', 'a'), ['c!', 'a', 'd']],
])(
  'an author %s in a workflow that is no longer as he saw it',
  async (_, now, below, data, expected) => {
    const { edited, read } = await start(open_store(), 'Shop');
    const place = ['api', 'pay', 'actions'];
    // Without steps_before this is stored as it is, and makes the state that a colleague has left
    // behind.
    edited.change('test', [{ path: place, data: steps(...now) }]);
    const path = [...place, ...below];
    // These steps differ from the stored ones, so the edit is merged instead of written to its
    // position.
    edited.change('test', [{ path, data, steps_before: steps('a', 'b', 'c') }]);
    expect(read('test', ...place)).toEqual(steps(...expected));
  },
);

test('edits outlive a restart, and each has its own number', async () => {
  const store = open_store();
  const first = await start(store, 'Shop');
  first.edited.change('test', [{ path: ['settings', 'motto'], data: 'Draft' }]);
  first.edited.change('live', [{ path: ['settings', 'motto'], data: 'Store' }]);
  // Nested 100,000 deep, built in a loop from the outside in, so that change throws when it comes
  // to this edit.
  const endless = {};
  let place: Record<string, object> = endless;
  for (let depth = 0; depth < 100_000; depth++) {
    place.a = {};
    place = place.a as typeof place;
  }
  // The first edit is fine by itself. As the second one fails, neither may be kept: after the
  // restart the motto is still "Draft".
  const half = [
    { path: ['settings', 'motto'], data: 'Half' },
    { path: ['a'], data: endless },
  ];
  expect(() => first.edited.change('test', half)).toThrow();

  const second = await start(store, 'Shop');
  expect(second.read('test', 'settings')).toEqual({ motto: 'Draft', secure: { token: 'secret' } });
  expect(second.served.definition).toMatchObject({ settings: { motto: 'Store' } });
  // The version starts at 1, and its one edit makes 2. Neither the edit of "live" nor the failed
  // call counts here.
  expect(second.edited.version('test').last_change).toBe(2);
});

test('with the same file open editors go on where they were', async () => {
  const store = open_store();
  const before = (await start(store, 'Shop')).edited.newest('test');
  // If a restart raised the number, the last_known of an open editor would be too low, and its
  // next write would be refused.
  expect((await start(store, 'Shop')).edited.newest('test')).toEqual(before);
});

test('what an author has made is found where the file has moved it', async () => {
  const store = open_store();
  const begin = async (elements: object) => {
    const mobile_views = { home: { id: 'home', name: 'home', type: 'Page', elements } };
    const edited = editor_versions(store, app_versions(store, { ...shop('Shop'), mobile_views }));
    await edited.ready();
    return edited;
  };
  // The file knows the box but not the button in it, which exists only as an edit. The second
  // start puts the same box into "wrap", so the button has to follow its holder by id, not by
  // path.
  const box = { id: 'box', type: 'Group' };
  const view = ['mobile_views', 'home', '%el'];
  const place = [...view, 'box', '%el', 'mine'];
  // The index entry is an edit of its own and holds the path as a text. Unless it is made anew
  // after the move, it would lead to a place where the button no longer is.
  (await begin({ box })).change('test', [
    { path: place, data: { id: 'mine', '%x': 'Button' } },
    { path: ['_index', 'id_to_path', 'mine'], data: place.join('.') },
  ]);
  const moved = await begin({ wrap: { id: 'wrap', type: 'Group', elements: { box } } });
  const found = value_at(moved.version('test').stored, ['_index', 'id_to_path', 'mine']);
  expect(found).toBe([...view, 'wrap', '%el', 'box', '%el', 'mine'].join('.'));
});

test('as soon as the file has all that was edited, and that is published, a start publishes the next one', async () => {
  const store = open_store();
  const { edited } = await start(store, 'Shop');
  const write = (name: 'test' | 'live', motto: string) =>
    edited.change(name, [{ path: ['settings', 'motto'], data: motto }]);
  write('test', 'Store');
  // The edit is in "test" alone, so there is something to publish. Nothing is disputed, as the
  // file has not changed.
  expect(await edited.unpublished()).toEqual({ any: true, disputed: [] });
  write('live', 'Store');
  // This start is needed: here the file has caught up with the edits, so nothing of the authors is
  // left that a later file could overwrite. Only then may "Market" be published without waiting.
  const taken_over = await start(store, 'Store');
  expect(await taken_over.edited.unpublished()).toEqual({ any: false, disputed: [] });
  const { served, read } = await start(store, 'Market');
  expect([served.changed_file, read('test', 'settings', 'motto')]).toEqual(['published', 'Market']);
  expect(served.definition).toMatchObject({ settings: { motto: 'Market' } });
});

test('another app in the same store has nothing that was edited, and is published', async () => {
  const store = open_store();
  const { edited } = await start(store, 'Shop');
  edited.change('live', [{ path: ['settings', 'motto'], data: 'Store' }]);
  const other = { ...shop('Other'), _id: 'other' };
  const served = app_versions(store, other);
  // Nothing waits here, though the store holds published edits: they belong to "shop" and have no
  // say over a file with another _id.
  expect(served.definition).toMatchObject(other);
  const versions = editor_versions(store, served);
  expect(await versions.unpublished()).toEqual({ any: false, disputed: [] });
});

/** A backend workflow, and what a role sees: both are for the same people. */
const rules = (condition: string, ...view_fields: string[]) => ({
  api: { pay: { id: 'pay', type: 'APIEvent', properties: { condition } } },
  user_types: {
    order: {
      privacy_role: { known: { condition, permissions: { view_fields: { ...view_fields } } } },
    },
  },
});

// The authors have set both conditions to "All" before each file comes. The first file lacks the
// workflow, so "pay" is named. The second has another condition in both places, so both are named.
// The third changes only the fields that the role sees, so "pay" is left out.
test.each<[string, file: object, disputed: string[]]>([
  ['has thrown a workflow away', { ...rules('Staff', 'title'), api: {} }, ['pay']],
  ['has other conditions', rules('Boss', 'title'), ['order', 'pay']],
  ['shows more to a role', rules('Staff', 'title', 'price'), ['order']],
])(
  'a file waits that %s where authors have published edits, and each start names them',
  async (_, file, disputed) => {
    const store = open_store();
    const begin = async (parts: object) => {
      const served = app_versions(store, { ...shop('Shop'), ...parts });
      const edited = editor_versions(store, served);
      await edited.ready();
      return { served, edited };
    };
    const { served, edited } = await begin(rules('Staff', 'title'));
    const role = ['user_types', 'order', 'privacy_role', 'known'];
    const edits = [['api', 'pay', '%p'], role].map((place) => ({
      path: [...place, '%c'],
      data: 'All',
    }));
    // Edited in both versions, so that the edits count as published and the new file meets them in
    // what is served.
    for (const name of ['test', 'live'] as const) edited.change(name, edits);
    // The second round starts with the same file again. A start that took it for known after the
    // first round would serve it or stop naming the disputes.
    for (const start of ['changed', 'the same again']) {
      const waiting = await begin(file);
      expect(waiting.served.definition, start).toEqual(served.definition);
      expect(await waiting.edited.unpublished(), start).toMatchObject({ disputed });
    }
  },
);

test('a file that waits comes with all edits on top, and the numbers of edits go on', async () => {
  const store = open_store();
  const { served, edited } = await start(store, 'Shop', { colour: 'red', size: 1 });
  // Somebody has looked into the editor.
  edited.change('test', [{ path: ['_index', 'issues'], data: {} }]);
  // The edit writes what was there already. It takes a number, but leaves nothing to publish.
  expect(await edited.unpublished()).toEqual({ any: false, disputed: [] });
  const write = (name: 'test' | 'live', key: string, data: unknown) =>
    edited.change(name, [{ path: ['settings', key], data }]);
  for (const name of ['test', 'live'] as const) write(name, 'motto', 'Published');
  write('test', 'size', 2);
  write('test', 'secure', null);
  const published = served.definition;

  const changed = await start(store, 'New shop', { colour: 'blue', size: 1 });
  expect(changed.served.definition).toEqual(published);
  expect(changed.read('live', 'settings')).toEqual(published.settings);
  // Motto and size come from the edits, the colour from the new file, and "secure" stays removed.
  const with_edits = { motto: 'Published', colour: 'blue', size: 2 };
  expect(changed.read('test', 'settings')).toEqual(with_edits);
  // Version "test" stood at 5: it began at 1 and had edits of the issues, motto, size and
  // "secure". The new file takes number 6 as an overwrite, which tells open editors to replace all
  // that they have.
  const [news] = changed.edited.version('test').since(5);
  expect(news).toMatchObject({ path: [], action: 'overwrite', last_change: 6 });

  // Its owner goes back. The server is killed before the editor is open, and no number comes twice.
  app_versions(store, shop('Shop', { colour: 'red', size: 1 }));
  const back = await start(store, 'Shop', { colour: 'red', size: 1 });
  expect(back.served.definition).toEqual(published);
  // Only the colour goes back with the file; the edits are still on top.
  expect(back.read('test', 'settings')).toEqual({ ...with_edits, colour: 'red' });
  expect(back.edited.version('test').last_change).toBeGreaterThan(5);
  expect(back.edited.version('live').last_change).toBeGreaterThan(3);
});

test('with what waits somebody publishes the plugins that a changed file has', async () => {
  const store = open_store();
  const { edited } = await start(store, 'Shop');
  // With the motto the same in both versions, the plugins of the new file are all that can make
  // any true below.
  for (const name of ['test', 'live'] as const) {
    edited.change(name, [{ path: ['settings', 'motto'], data: 'Store' }]);
  }
  const plugins = { clock: { human: 'Clock' } };
  const served = app_versions(store, { ...shop('Shop'), plugins });
  const waiting = editor_versions(store, served);
  expect(await waiting.unpublished()).toEqual({ any: true, disputed: [] });
  expect(served.definition.plugins).toBeUndefined();
  // The null removes nothing from what is served: this edit of "live" publishes the plugins of the
  // waiting file, and the motto published before stays.
  waiting.change('live', [{ path: ['plugins'], data: null }]);
  expect(served.definition).toMatchObject({ plugins, settings: { motto: 'Store' } });
  expect(await waiting.unpublished()).toEqual({ any: false, disputed: [] });
});

test('large pages come one by one, but not the thousands of words of an index', () => {
  // As JSON these entries take nearly 200,000 characters, about twice the limit, so size alone
  // would split them. They come whole because no value is a record. Under "pages" the value of "a"
  // is one, so there the keys are told.
  const words = Array.from({ length: 10_000 }, (_, at) => [`id_${at}`, 'a place']);
  const index = Object.fromEntries(words);
  expect(piece_at({ index }, ['index'])).toEqual({ data: index });
  expect(piece_at({ pages: { a: { index } } }, ['pages'])).toEqual({ keys: ['a'] });
});
