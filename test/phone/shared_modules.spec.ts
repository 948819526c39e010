import { readFileSync } from 'node:fs';
import { expect, see_view, test } from '../fixtures.ts';
import { app_data, host_gives } from '../start.ts';

const table = readFileSync('src/client/register_shared_modules.ts', 'utf8');
const paths = [...table.matchAll(/'(\.\/[\w/]+)': /g)].map(([, path]) => path as string);

/** What the app's own code, which runs before anything is drawn, leaves in `found`. */
const look = (code: string) => `globalThis.found = (() => {
  const ask = safe_require.safe_require;
  ${code}
})()`;

// Modules run late in the built app only, so no unit test sees one that needs another to have run.
test('the app’s own code finds the modules of the runtime, whichever it asks for first', async ({
  page,
  server,
}) => {
  const instance = '{ element: { element_version: () => 0 }, is_destroyed: () => true }';
  await host_gives(page, {
    originallyBundledAppData: app_data(server.url, 'Shelf'),
    extraBundle: look(`
      const face = ask('./lang/evaluation/element_props').get_font_face(${instance});
      const missing = ${JSON.stringify(paths)}.filter((path) => !ask(path));
      const events = ask('./core/core_events');
      const actions = ask('./core/core_actions');
      const catalogues = [
        events.ButtonClicked === events.get_event_object('ButtonClicked'),
        actions.NewThing === actions.get_action_object('NewThing'),
        'ButtonClicked' in events && !Object.hasOwn(events, 'get_event_object'),
      ];
      return { face, missing, catalogues, is_same: ask('./lang/appquery') === appquery };`),
  });
  await page.goto('/');
  await see_view(page, 'Shelf');
  expect(paths.length).toBeGreaterThan(50);
  expect(await page.evaluate('found')).toEqual({
    face: '',
    missing: [],
    catalogues: [true, true, true],
    is_same: true,
  });
});
