/*
 * Writes shops to the server, opens an app whose map lists them by a search, and counts the
 * markers.
 */
import { value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_app, view } from '../views.ts';

test('a map shows a marker for each thing of its list', async ({ page, server }) => {
  const fields = {
    name_text: { display: 'name', value: 'text' },
    place_geographic_address: { display: 'place', value: 'geographic_address' },
  };
  // Gives everyone the right to see and to find the shops, as the page has to do for its search.
  const everyone = { permissions: { view_all: true, search_for: true } };
  // The id comes from the name, so different names make different things, and the longitude keeps
  // their markers apart.
  const shop = (name: string, lng: number) => ({
    id: `shop ${name}`,
    type: 'custom.shop',
    changes: { name_text: name, place_geographic_address: { address: name, lat: 52, lng } },
  });
  server.write([shop('a', 13), shop('b', 13.5)]);
  const map = element('GoogleMap', 'map', {
    marker_type: 'list',
    marker_data_type: 'custom.shop',
    location_field: 'place_geographic_address',
    data_source: value('Search', { type_to_find: 'custom.shop' }),
    single_height: true,
    min_height_css: '300px',
  });
  await open_app(page, server, {
    views: [view('shops', {}, { elements: [map] })],
    user_types: { shop: { display: 'Shop', fields, privacy_role: { everyone } } },
  });
  const markers = page.getByRole('button', { name: 'Marker' });
  await expect(markers).toHaveCount(2);
  // Written while the map is open: the third marker must come without a reload.
  server.write([shop('c', 14)]);
  await expect(markers).toHaveCount(3);
});
