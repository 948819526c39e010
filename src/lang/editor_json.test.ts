/*
 * Drives the editor's tree of places against an in-memory server and checks three things together:
 * what readers see, what was sent, and what the server has stored. The editor is made once and
 * shared, while `open` gives a test its own server and root, so a test starts from its own stored
 * definition. Time is faked: loads, saves, polls and retries move on when a test advances the
 * clock, mostly through `pass`. A check placed before such a step therefore sees the state in
 * between. Tests steer the server through its hooks for delays, failures and the way a write ends.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { definition } from '../../example/app/definition.ts';
import { ship } from '../../example/app/ship.ts';
import { type Editor, MemoryServer, open_browser } from '../../test/editor_world.ts';
import type { EditorNode } from './editor_json/node';

let editor: Editor;
let server: MemoryServer;
let root: EditorNode;
/**
 * Goes into the app's name. Roots are kept by name and version, so a name used twice would bring
 * back the tree of an earlier test.
 */
let apps = 0;

/** A new app on a server of its own, loaded as far as its basics. */
async function open(stored: object): Promise<void> {
  server = new MemoryServer(`app${apps++}`, stored);
  root = editor.open(server);
  await vi.advanceTimersByTimeAsync(5000);
}
/**
 * Seconds of faked time. The async form lets promises settle between timers, which a chain of
 * request, answer and next request needs.
 */
const pass = (seconds = 20) => vi.advanceTimersByTimeAsync(seconds * 1000);
const place = (path: string) => root.by_path(path) as EditorNode;

beforeEach(async () => {
  // Comes before the browser is opened, so that timers started while it opens are on the faked
  // clock too.
  vi.useFakeTimers();
  if (!editor) {
    editor = await open_browser();
    // The running app's model, which indexers ask for its version.
    await import('./lang');
  }
  // The editor outlives a test, so a mode such as 'read only' that one test sets would stop the
  // writes of the next.
  Object.assign(editor.lib.undostack, { mode: 'write', reported_error_saving: false });
});
afterEach(() => void vi.useRealTimers());

// The columns are the test's name, the path below `settings`, the value, the whole of `settings`
// afterwards, and how many writes reach the server.
test.each<[string, string, unknown, unknown, sent: number]>([
  ['a value below a text makes it a record', 'a.b', 1, { a: { b: 1 }, list: [1, 2, 3] }, 1],
  ['nothing below a text leaves it', 'a.b', null, { a: 'text', list: [1, 2, 3] }, 0],
  [
    'a place behind a list makes it a record',
    'list.5',
    4,
    { a: 'text', list: { 0: 1, 1: 2, 2: 3, 5: 4 } },
    1,
  ],
  ['null removes the key', 'a', null, { list: [1, 2, 3] }, 1],
  ['what is there already is not sent', 'list', [1, 2, 3], { a: 'text', list: [1, 2, 3] }, 0],
  [
    'what no text holds is left out',
    'a',
    { b: 1, c: Number.NaN, d: () => 1 },
    { a: { b: 1 }, list: [1, 2, 3] },
    1,
  ],
  ['keys are data', 'a.__proto__', 1, { a: JSON.parse('{"__proto__":1}'), list: [1, 2, 3] }, 1],
])('%s', async (_, path, value, whole, sent) => {
  await open({ settings: { a: 'text', list: [1, 2, 3] } });
  const seen: unknown[] = [];
  // The reader depends on all of `settings` through `_raw`, so a change at any depth runs it
  // again.
  editor.core.autotop(() => seen.push(JSON.stringify(place('settings')._raw())));
  // For 'list.5' the parent holds [1, 2, 3], which is spread into { 0: 1, 1: 2, 2: 3 } before key
  // 5 gets 4. For 'a.b' the parent holds a text, so a new record with just `b` takes its place;
  // with null there is nothing to put there and the text stays.
  place(`settings.${path}`)._set(value);
  // The same value again compares as equal to what is there, so it may neither be sent nor wake
  // the reader.
  place(`settings.${path}`)._set(value);
  await pass();
  expect(place('settings').cache).toEqual(whole);
  expect(server.version.stored).toMatchObject({ settings: whole });
  expect(server.written.length).toBe(sent);
  // One run to begin with, and one for the edit if it changed something.
  expect(seen.length).toBe(1 + sent);
});

test('writes that may not be made are told without passwords, and change nothing', async () => {
  await open({ settings: { a: 1, secure: { key: 'secret' } } });
  const { undostack } = editor.lib;
  const logged = editor.log();
  undostack.mode = 'read only';
  place('settings.a')._set(2);
  undostack.mode = 'conflicts';
  place('settings.a')._set(2);
  // While there are conflicts, an edit with this intent goes through where the plain one above
  // does not. The index write below needs no intent of its own.
  place('settings.a')._set(3, { intent: { name: 'MergeConflict' } });
  place('_index.a')._set(1);
  undostack.mode = 'write';
  // Marks the root of 'test' as unloaded. 'other' has no root here, so nothing else changes.
  editor.tree.set_current_editor_json_version(server.appname, 'other', 'test');
  place('settings.secure.key')._set('new secret');
  place('settings.a')._set(4);
  editor.tree.set_current_editor_json_version(server.appname, 'test');
  await pass();
  // Of six attempts two are made; the other four each leave one message in the log.
  expect(server.written.map(({ path_array, body, intent }) => [path_array, body, intent])).toEqual([
    [['settings', 'a'], 3, { name: 'MergeConflict' }],
    [['_index', 'a'], 1, { name: 'Update index' }],
  ]);
  expect(logged.map(([, message]) => message)).toEqual([
    "This app version is read only and can't be written to",
    "This app version is read only and can't be written to",
    'Attempting to write to an unloaded version',
    'Attempting to write to an unloaded version',
  ]);
  // Both the stored and the refused password contain this word, so one check covers the two.
  expect(JSON.stringify(logged)).not.toContain('secret');
  expect(editor.tree.get_stable_list().is_turned()).toBe(true);
});

test('edits that touch each other are made in their order, whichever place is loaded first', async () => {
  await open({ pages: { old: { '%p': { layout: 'fixed' } } } });
  // The wait shrinks as requests add up, 200 ms at one and 50 ms at four, so a later load can be
  // answered before an earlier one.
  server.delay = () => Math.round(200 / (server.asked.length || 1));
  place('pages.new')._set({ '%p': { layout: 'fixed', width: 1 } });
  // Made before the edit above it, this would be overwritten and the layout would end as 'fixed'.
  place('pages.new.%p.layout')._set('column');
  place('pages.old.%p.layout')._set('row');
  // Has to come after the edit inside it, which would otherwise bring the removed place back.
  place('pages.old')._set(null);
  await pass();
  const made = { '%p': { layout: 'column', width: 1 } };
  expect(place('pages.new').cache).toEqual(made);
  expect(server.version.stored).toMatchObject({ pages: { new: made } });
  expect(server.version.stored).not.toHaveProperty('pages.old');
});

test('a place comes with the one above it, and the whole definition never', async () => {
  await open({ x: { a: { b: 1 } }, y: { a: 1 } });
  // Drops what opening the app has asked for, so that the check below sees the next loads alone.
  server.asked.length = 0;
  place('x').ensure_loading();
  place('x.a.b').ensure_loading();
  await vi.advanceTimersByTimeAsync(100);
  // Two places wanted in the same turn, one inside the other, cost one request.
  expect([server.asked, place('x.a.b').get()]).toEqual([['load_multiple_paths'], 1]);
  // Its parent is loaded and lacks the key, so the place is known to be empty without a load of
  // its own.
  expect(place('x.none').exists()).toBe(false);
  expect(() => root.fetch()).toThrow('loading the entire app object is disabled');
  // The first path lies inside a piece that is loaded whole, so it is cut back to its `%p`; the
  // other two are pieces themselves.
  const pieces = ['mobile_views.home.%el.a.%p.%3', 'settings.client_safe.plugins', '%p3.a.%x'];
  expect(pieces.map((path) => place(path).get_ancestor_to_fetch()._path())).toEqual([
    'mobile_views.home.%el.a.%p',
    'settings.client_safe.plugins',
    '%p3.a.%x',
  ]);
});

test('what gets no answer is saved as soon as it can be, in its order and once', async () => {
  await open({ settings: { a: 1, b: 1 } });
  const { savingStatus } = await import('@/editor/editor_signals');
  const ends = ['lost', 'down', 'down'] as const;
  const asked_at: number[] = [];
  // `push` returns the new length, so the first attempt reads entry 0. After the three listed
  // ends, attempts go well.
  server.write_ends = () => ends[asked_at.push(Date.now()) - 1] ?? 'well';
  place('settings.a')._set(2);
  await pass(1.5);
  place('settings.b')._set(2);
  // The server has the edit: what a colleague writes there is newer.
  server.version.change(['settings', 'a'], 4);
  server.tell();
  await pass(10);
  // The check falls between the third and the fourth attempt, while both edits are still waiting.
  expect([savingStatus(), editor.tree.unsaved_writes.is_turned()]).toEqual(['timeout', false]);
  // The colleague's 4 is not shown yet: an edit that waits to be saved keeps its place.
  expect(place('settings').cache).toEqual({ a: 2, b: 2 });
  await pass();
  const pauses = asked_at.map((time, at) => Math.round((time - (asked_at[at - 1] ?? time)) / 1000));
  // Counted from the first attempt, the five fall at about 0, 1, 5, 14 and 15 seconds. The waits
  // grow while attempts fail, and the last write follows soon after one succeeds.
  expect(pauses).toEqual([0, 1, 4, 9, 1]);
  expect([savingStatus(), editor.tree.unsaved_writes.is_turned()]).toEqual(['saved', true]);
  // The first edit was sent more than once but is made once; a second time would have put 2 over
  // the colleague's 4.
  expect(server.written.map(({ body }) => body)).toEqual([2, 2]);
  expect(place('settings').cache).toEqual({ a: 4, b: 2 });
  expect(server.version.stored).toMatchObject({ settings: { a: 4, b: 2 } });
});

test('what the server refuses is taken back, but for later edits, and its author is told', async () => {
  await open({ settings: { a: { x: 1 }, b: 1 } });
  const alert = vi.spyOn(globalThis, 'alert').mockReturnValue();
  // The end is chosen for each batch, and the short wait lets the next batch be made soon after
  // this one.
  const edit = async (end: 'refused' | 'well', ...edits: [path: string, value: unknown][]) => {
    server.write_ends = () => end;
    for (const [path, value] of edits) place(`settings.${path}`)._set(value);
    await pass(1.015);
  };
  await edit('refused', ['a', { x: 2, y: 2 }], ['b', 2]);
  await edit('well', ['a.z', 3]);
  // The refusal puts `x` back from 2 to 1 and drops `y`, while `z`, which was set later, stays.
  expect(place('settings').cache).toEqual({ a: { x: 1, z: 3 }, b: 1 });
  await pass();
  expect(server.version.stored).toMatchObject({ settings: { a: { x: 1, z: 3 }, b: 1 } });
  // Two edits were refused, and the author is told once.
  expect(alert).toHaveBeenCalledTimes(1);
  // The first round raises the count of alerts from 1 to 2. The second refusal of the same edit
  // leaves it at 2, though the value is taken back again.
  for (const told of [2, 2]) {
    await edit('refused', ['b', 2]);
    await pass();
    expect([alert.mock.calls.length, place('settings.b').get()]).toEqual([told, 1]);
  }
  await edit('refused', ['c.x.y', 1]);
  await edit('well', ['c.x', null]);
  await pass();
  // Taking back the refused `c.x.y` must not leave empty records at `c` or `c.x`.
  expect(place('settings').cache).toEqual({ a: { x: 1, z: 3 }, b: 1 });
  expect(editor.tree.unsaved_writes.is_turned()).toBe(true);
});

test('what was refused of a version that nobody shows any more is loaded with it again', async () => {
  await open({ settings: { a: 1 } });
  vi.spyOn(globalThis, 'alert').mockReturnValue();
  server.write_ends = () => 'refused';
  place('settings.a')._set(2);
  // The editor turns to another version before the server has refused the edit.
  editor.tree.set_current_editor_json_version(server.appname, 'other', 'test');
  await pass();
  editor.tree.set_current_editor_json_version(server.appname, 'test');
  // Loads just where the place is not ready, so the refused 2 must have lost its standing for the
  // 1 to arrive.
  place('settings.a').ensure_loading();
  await pass();
  expect(place('settings.a').get()).toBe(1);
});

test('an edit tells the history of its version what it was, where that is kept', async () => {
  await open({ settings: { a: 1 } });
  const entry_info = [{ display_name: 'A', type: 'setting', change_path: 'settings.a.' }];
  // The number serves as the edited value too, so that each round is a real change. History goes
  // along with 5 and not with 4.
  for (const version_control_api_version of [4, 5]) {
    const changelog_info = { version_control_api_version, entry_info };
    place('settings.a')._set(version_control_api_version, { changelog_info });
  }
  await pass();
  expect(server.written.map(({ changelog_data }) => changelog_data)).toEqual([
    [],
    [{ ...entry_info[0], inner_nodes_info: entry_info, inner_node_count: 1 }],
  ]);
});

test('polls that fail come less and less often, and an overwrite loads all anew', async () => {
  await open({ settings: { a: 1 } });
  await pass();
  server.asked.length = 0;
  let failures = 3;
  // `failures` goes down for polls of changes alone: 3, 2 and 1 fail, and the fourth finds 0 and
  // succeeds.
  server.fails = (what) => what === 'changes' && failures-- > 0;
  const started = Date.now();
  const asked_at: number[] = [];
  // Kept under its own name, as the wrapper below would otherwise call itself without end.
  const { fails } = server;
  server.fails = (what) => {
    if (what === 'changes') asked_at.push(Math.round((Date.now() - started) / 1000));
    return fails(what);
  };
  server.version.overwrite({ settings: { a: 2 } });
  server.tell();
  await pass(60);
  // Each try waits for its pause of 3 seconds, too.
  expect(asked_at).toEqual([0, 4, 11, 23]);
  expect(place('settings.a').get()).toBe(2);
  expect(editor.lib.get_session_id()).not.toBe('session');
});

test('an author sees what the server has made of his edit and a colleague’s', async () => {
  const [first, second, third] = ['a', 'b', 'c'].map((id) => ({ id }));
  await open({ api: { workflow: { actions: { 0: first, 1: second } } } });
  const steps = place('api.workflow.actions');
  steps.ensure_loading();
  await pass();
  // The news come after the answer.
  server.delay = (what) => (what === 'notice' ? 500 : 10);
  let is_down = true;
  server.write_ends = () => (is_down ? 'down' : 'well');
  place('api.workflow.actions.1')._set(null);
  server.version.change(['api', 'workflow', 'actions', '2'], third);
  server.tell();
  await pass();
  // With the server down, the author's removal of 1 and the colleague's new 2 are both shown, with
  // a gap between them.
  expect(steps.cache).toEqual({ 0: first, 2: third });
  is_down = false;
  await pass(60);
  // Once the removal is made, the server closes the gap: `third` moves from 2 to 1, and the
  // author's tree has to follow.
  const together = { 0: first, 1: third };
  expect(server.version.stored).toMatchObject({ api: { workflow: { actions: together } } });
  expect(steps.cache).toEqual(together);
});

test('a place is found by its id wherever it goes, and a wrong index is put right', async () => {
  await open({
    x: { a: { id: 'one', name: 'A' }, b: {} },
    _index: { id_to_path: { one: 'x.a', lost: 'x.b' } },
  });
  const node = editor.tree.EditorJSON_ID(server.appname, 'test', 'one');
  const names: unknown[] = [];
  editor.core.autotop(() => names.push(node._child('name').get()));
  await pass();
  place('x.b')._set({ id: 'one', name: 'B' });
  // The place `x.a` still carries the same id, so it is this entry that decides where the id
  // leads.
  place('_index.id_to_path.one')._set('x.b');
  await pass();
  // The reader holds the node found by id, not a path, and runs once more when the id has moved.
  expect(names).toEqual(['A', 'B']);
  expect([node.exists(), node._path(), node.id()]).toEqual([true, 'x.b', 'one']);

  const lost = editor.tree.EditorJSON_ID(server.appname, 'test', 'lost');
  // The index leads to `x.b`, but the place there has the id 'one', so the entry counts as wrong.
  expect(lost.exists()).toBe(false);
  expect(lost._child('name').exists()).toBe(false);
  await pass();
  expect(server.version.stored).toMatchObject({ _index: { id_to_path: { one: 'x.b' } } });
  // The match above would let a leftover `lost` pass, so the names are compared in full.
  expect(place('_index.id_to_path')._child_names()).toEqual(['one']);
});

test('an index entry follows the place that it is worked out from', async () => {
  await open({ settings: { key: 'a', value: 1 }, mobile_views: { home: { name: 'Home' } } });
  let runs = 0;
  place('settings').register_indexer('by_key', (node) => {
    // What an indexer reads is what it follows. It returns the keys below `_index` and then the
    // value, or null for no entry.
    const key = node._child('key').get();
    return key ? [['by_key', String(key)], { value: node._child('value').get() }] : null;
  });
  place('mobile_views.home').register_indexer('names', (node) => {
    runs++;
    return [['names'], node._child('name').get()];
  });
  await pass();
  const index = () => (server.version.stored as { _index: object })._index;
  // The entry of `settings` is written with nothing edited, while the indexer of `home` has not
  // run yet.
  expect([index(), runs]).toEqual([{ by_key: { a: { value: 1 } } }, 0]);
  place('settings.key')._set('b.c');
  place('mobile_views.home.name')._set('Start');
  await pass();
  // The entry under `a` is gone, not joined by a second one. The dot in 'b.c' becomes `__`, since
  // a dot would part two keys of a path.
  expect(index()).toEqual({ by_key: { b__c: { value: 1 } }, names: 'Start' });
});

test('edits of a hard-coded app are saved together, and none that are made meanwhile is lost', async () => {
  const { SPECIAL_APPS } = await import('@/constants/special_apps');
  const [hardcoded = ''] = [...SPECIAL_APPS].find(([, { hard_code }]) => hard_code) ?? [];
  server = new MemoryServer(hardcoded, { settings: { a: 1 } });
  root = editor.open(server);
  await pass();
  place('settings.a')._set(2);
  // The edit stays among the local changes until a save is asked for.
  expect(server.written).toEqual([]);
  const save = () =>
    editor.tree.save_app_to_server({
      appname: hardcoded,
      changes: root.get_local_changes(),
      last_change: 1,
      root_json: root,
    });
  save();
  // Lets the save get under way with the 2, so that the next edit falls in the middle of it.
  await vi.advanceTimersByTimeAsync(5);
  place('settings.a')._set(3);
  await pass();
  expect(server.written).toMatchObject([{ body: 2, path_array: ['settings', 'a'] }]);
  // Finishing the save removes what it had sent and keeps the 3 that came later.
  expect(root.get_local_changes()).toEqual([{ body: 3, path_array: ['settings', 'a'] }]);
});

test('a tree of its own is ready at once, and nobody hears of it', async () => {
  const { default: library, add_editor_json } = await import('./lang');
  add_editor_json();
  const virtual: ReturnType<typeof editor.tree.VirtualEditorJSON> = library.VirtualEditorJSON();
  // No time passes in this test, so an answer here shows that the tree waits for no load.
  expect(virtual._child('a').exists()).toBe(false);
  virtual._set({ a: { b: 1 }, c: 2 });
  expect([virtual._gchild('a', 'b').get(), virtual._child_names(), virtual._raw()]).toEqual([
    1,
    ['a', 'c'],
    { a: { b: 1 }, c: 2 },
  ]);
});

test('the app model reads the tree as it reads what phones have, and follows edits', async () => {
  const stored = ship(definition).appjson;
  await open(stored);
  // The definition cannot be loaded as one, so its top-level parts are asked for one by one.
  for (const name of Object.keys(stored)) place(name).ensure_loading();
  const { make_run_app } = await import('./lang');
  const { create } = await import('./nodes');
  const type = () => ({ field_names: {} });
  Object.assign(editor.lib, { plugin_prefixes: {}, load_plugin: type, load_custom: type });
  const edited = create('ApplicationVersion', root);
  const shipped = make_run_app(stored, 'example', 'live');
  type App = typeof shipped;
  // Takes pages and the elements nested in them: 'mobile_views.home.%el.a' matches, while a path
  // that ends in other keys does not. Both models are asked the same questions.
  const tell = (app: App) =>
    Object.keys(stored._index.id_to_path)
      .filter((id) => /mobile_views\.\w+(\.%el\.\w+)*$/.test(stored._index.id_to_path[id] ?? ''))
      .map((id) => {
        const element = app.element(id);
        return [id, element?.type(), element?.get_precomputed(), element?.parent()?.id()];
      });
  let told: unknown;
  // Holds the outcome of the latest complete run; a run that stops at something not yet loaded
  // assigns nothing.
  editor.core.autotop(() => {
    told = tell(edited);
  });
  await pass();
  expect(told).toEqual(tell(shipped));

  const path = stored._index.id_to_path.home;
  place(`${path}.%p.order`)._set(77);
  await pass();
  const [, , properties] = (told as unknown[][]).find(([id]) => id === 'home') ?? [];
  expect(properties).toMatchObject({ order: 77 });
});

test('what waits to be saved when an author loads the page anew is saved by the next one', async () => {
  await open({ settings: { a: 1, b: 1, secure: { key: 'old' } } });
  const left = await open_browser();
  const edit = (path: string, value: unknown) =>
    (left.open(server).by_path(path) as EditorNode)._set(value);
  left.open(server);
  await pass(5);
  // False means that nothing was waiting to be saved.
  expect(left.leave()).toBe(false);
  left.open(server);
  // The browser may bring a page back as it was left, which then saves by itself.
  edit('settings.c', 1);
  await pass(0.5);
  left.leave();
  // The copy turns the storage into a plain record, so that both its keys and its values are
  // searched.
  expect(JSON.stringify({ ...sessionStorage })).toContain('unsaved');
  left.open(server);
  await pass(5);
  left.leave();
  // The edit was saved by the page itself in the meantime, so the next page must find nothing to
  // repeat.
  expect(JSON.stringify({ ...sessionStorage })).not.toContain('unsaved');
  left.open(server);

  // The server has made the first edit, and its reply is lost. The others have not left.
  server.write_ends = () => 'lost';
  edit('settings.a', 2);
  await pass(1.5);
  edit('settings.b', 2);
  for (let at = 0; at < 10; at++) edit(`settings.more${at}`, at);
  edit('settings.secure.key', 'secret');
  expect(left.leave()).toBe(true);
  // Edits are kept for the next page, but a password may not be written into the browser's
  // storage.
  expect(JSON.stringify({ ...sessionStorage })).not.toContain('secret');
  server.version.change(['settings', 'a'], 4);
  server.write_ends = () => 'well';

  const next = await open_browser();
  const settings = next.open(server).by_path('settings') as EditorNode;
  settings.ensure_loading();
  await pass(1);
  // The new page has taken over the edits left behind and counts them as unsaved until they are
  // sent.
  expect(next.tree.unsaved_writes.is_turned()).toBe(false);
  await pass(3);
  expect(next.tree.unsaved_writes.is_turned()).toBe(true);
  await pass();
  // `a` is 4 and not 2: the server had already made that edit, so sending it again may not undo
  // the colleague's newer value. `more9` shows that the last of the ten edits came through.
  expect(settings.cache).toMatchObject({ a: 4, b: 2, more9: 9 });
  expect(server.version.stored).toMatchObject({ settings: { a: 4, b: 2, more9: 9 } });
});
