/*
 * Exercises load_plugin against small tables, a stub plugin with the id "p", optional modules and
 * the real start-up. The loader holds its tables and found definitions at module level, so the
 * modules are reset and imported anew before each test. Only the first injection counts, which
 * lets a test choose its own tables.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';

let loader: typeof import('./plugin_loader');
const plugin = {
  get_element: vi.fn((name: string) => (name === 'p-Map' ? { display: 'Map' } : undefined)),
  get_action: vi.fn(),
  get_event: vi.fn((name: string) => ({ name })),
};

beforeEach(async () => {
  vi.resetModules();
  const { initialize } = await import('./plugin_getter');
  // This must reach the same fresh copy of the getter module that the loader imports next, hence
  // after the reset.
  initialize((_, id) => (id === 'p' ? plugin : undefined));
  loader = await import('./plugin_loader');
});

test('before the tables are there, nothing loads', () => {
  expect(() => loader.load_plugin('Element:Button', true)).toThrow(
    'Loading a plugin before the loader was initialized',
  );
});

test('built-in definitions come from the tables, also when they enter them later', () => {
  const elements: Record<string, AuthorValue> = { Button: { display: 'Button' } };
  loader.inject_dependencies({ element: elements, event: elements });
  // This second call is ignored, so "Element:Late" stays null until the first table itself gains
  // the entry.
  loader.inject_dependencies({ element: { Late: { display: 'of a second call' } } });
  expect(loader.load_plugin('Element:Button').plugin_retrieved_name).toBe('Element:Button');
  expect(loader.load_plugin('Event:Button').plugin_retrieved_name).toBe('Event:Button');
  expect(loader.load_plugin('Element:Late', true)).toBeNull();
  const late = { display: 'Late' };
  elements.Late = late;
  // The miss was not cached and the table is held by reference, so the new entry is found.
  expect(loader.load_plugin('Element:Late')).toBe(late);
  delete elements.Late;
  // A definition once found is served from the loader's own map and outlives its table entry.
  expect(loader.load_plugin('Element:Late')).toBe(late);
});

test('plugins bring elements, actions and events', () => {
  loader.inject_dependencies({});
  expect(loader.load_plugin('Element:p-Map', false, 'extra').display).toBe('Map');
  expect(plugin.get_element).toHaveBeenCalledWith('p-Map', 'extra');
  expect(loader.load_plugin('Event:p-')).toMatchObject({ name: 'p-' });
  expect(loader.load_plugin('Action:p-', true)).toBeNull();
  expect(plugin.get_action).not.toHaveBeenCalled();
});

// "Button" has no prefix, "constructor" is merely inherited by the table object, and plugins are
// not asked for a Datasource.
test.each(['Button', 'Element:Button', 'Element:constructor', 'Datasource:p-x', 'Nothing:x'])(
  '%s is not there',
  (name) => {
    loader.inject_dependencies({ element: {}, datasource: {} });
    expect(loader.load_plugin(name, true)).toBeNull();
    expect(() => loader.load_plugin(name)).toThrow(`could not find plugin ${name}`);
  },
);

test('optional modules are registered, or come from the page', async () => {
  loader.inject_dependencies({});
  const { safe_register } = await import('@/shared/safe_require');
  safe_register('./optional/charts', 'registered');
  globalThis.optional_modules = { maps: 'from the page' };
  expect(loader.load_plugin('Module:charts')).toBe('registered');
  expect(loader.load_plugin('Module:maps')).toBe('from the page');
  // Modules go straight to safe_require, so the optional flag does not turn a miss into null.
  expect(() => loader.load_plugin('Module:toString', true)).toThrow(
    'could not find optional module: ./optional/toString',
  );
});

test('the start-up hands in the built-in data types', async () => {
  // With a window present, initialize skips the server services.
  vi.stubGlobal('window', {});
  (await import('./plugin_loader_init')).initialize();
  expect(loader.load_plugin('Ktype:text')).toMatchObject({ name: 'text' });
  expect(loader.load_plugin('Ktype:sys')).toHaveProperty('list');
});
