/*
 * Starts a whole server, gives it an app definition, and looks in the icon sprites it returns for
 * symbols that were really drawn.
 */
import { expect, test } from 'vitest';
import { startServer } from '../server.ts';

test('the icons of the app that is served are drawn', async () => {
  const server = await startServer();
  // Only the first is read as an icon, variant "fill" and name "lighthouse"; the second has too
  // many words before its closing quote.
  const icons = ['phosphor fill lighthouse', 'phosphor fill in the gaps'];
  const mobile_views = { view: { id: 'view', name: 'view', properties: icons } };
  server.serve({ _id: 'shore', app_version: 'live', mobile_views });
  const sprite = await fetch(`${server.url}/static/icon_libraries/phosphor-2.1.0-fill.svg`);
  expect(await sprite.text()).toContain('<symbol id="lighthouse" viewBox');
  await server.close();
});

test('icons that elements begin with are drawn, whatever the app shows', async () => {
  const server = await startServer();
  server.serve({ _id: 'shore', app_version: 'live', mobile_views: {} });
  const sprite = async (file: string) =>
    (await fetch(`${server.url}/static/icon_libraries/${file}.svg`)).text();
  // With no views, the star can only come from the elements' own icons.
  expect(await sprite('phosphor-2.1.0-regular')).toContain('<symbol id="star" viewBox');
  const older = await sprite('fontawesome-4.7.0');
  for (const name of ['fa-star-o', 'fa-square-o', 'fa-flag-checkered', 'fa-facebook-official']) {
    // A name whose glyph is not found in the font gets a symbol without viewBox or path, which
    // fails here.
    expect(older).toMatch(new RegExp(`<symbol id="${name}" viewBox="[^"]+"><path [^>]* d="M`));
  }
  await server.close();
});
