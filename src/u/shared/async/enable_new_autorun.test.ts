/*
 * Checks how the flag is chosen from the runtime, the query and the page flag. The flag is
 * computed once, when its module loads, so each case stubs the globals first and imports the
 * module afterwards.
 */
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => {
  vi.unstubAllGlobals();
  // Otherwise the next case would get the module already loaded, with the flag of the case before.
  vi.resetModules();
});

test.each([
  { native: true, search: '?newautorun=false', published: false, enabled: true },
  { native: false, search: undefined, published: true, enabled: false },
  { native: false, search: '', published: true, enabled: true },
  { native: false, search: '', published: undefined, enabled: false },
  { native: false, search: '?a=1&newautorun=true', published: undefined, enabled: true },
  { native: false, search: '?newautorun=TRUE', published: true, enabled: false },
  { native: false, search: '?newautorun=', published: true, enabled: false },
])('native $native, query "$search", page flag $published', async (given) => {
  vi.stubGlobal('isNativeRuntime', given.native);
  vi.stubGlobal('kestro_new_reactivity', given.published);
  vi.stubGlobal('location', given.search === undefined ? undefined : { search: given.search });
  const { enable_new_autorun } = await import('./enable_new_autorun');
  expect(enable_new_autorun).toBe(given.enabled);
});
