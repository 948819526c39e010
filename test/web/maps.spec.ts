/*
 * Checks how map elements and address fields work with the maps' script, without reaching the real
 * service. The page gets the small script below in its place, which keeps the maps, markers and
 * opened windows it is asked for in the global noted. Tests read noted to see what the elements
 * did, and call google.maps.event.trigger to act as the user. The route has to be set before a
 * page is opened.
 */
import type { Page } from '@playwright/test';
import { flowing } from '../../example/app/older_layout.ts';
import { on_tap, text, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { drawn, older_page } from '../older_pages.ts';
import { element, open_page, web_page } from '../views.ts';

/** Stands in for the maps' own script, and notes what it is asked. */
const script = `
  const noted = { maps: [], markers: [], opened: [], listeners: new Map() };
  const of = (target) => noted.listeners.get(target) ?? noted.listeners.set(target, []).get(target);
  class Map_ {
    constructor(node, options) { noted.maps.push(this); this.options = options; this.node = node; }
    setOptions(options) { Object.assign(this.options, options); }
    setMapTypeId(type) { this.type = type; }
    setCenter(center) { this.center = center; }
    panTo(center) { this.center = center; }
    getCenter() { return this.center && { lat: () => this.center.lat, lng: () => this.center.lng }; }
    setZoom(zoom) { this.zoom = zoom; }
    getZoom() { return this.zoom; }
    fitBounds(bounds) { this.fitted = bounds.points.length; this.zoom = 20; }
  }
  class Marker {
    constructor(options) { Object.assign(this, options); noted.markers.push(this); }
    setMap(map) { if (!map) noted.markers.splice(noted.markers.indexOf(this), 1); }
    setIcon(icon) { this.icon = icon; }
  }
  class InfoWindow {
    constructor({ content }) { this.content = content; }
    open() { noted.opened.push(this.content.innerHTML); }
    close() {}
  }
  globalThis.noted = noted;
  globalThis.google = { maps: {
    Map: Map_, Marker, InfoWindow,
    LatLngBounds: class { points = []; extend(point) { this.points.push(point); } },
    LatLng: class { constructor(lat, lng) { Object.assign(this, { lat, lng }); } },
    Geocoder: class {
      geocode({ placeId, address }, answer) {
        if (!placeId && !address) return void answer(null, 'ZERO_RESULTS');
        const location = { lat: () => 41.9022, lng: () => 12.4539 };
        answer([{ formatted_address: placeId ?? address + ', Rome', geometry: { location } }], 'OK');
      }
    },
    places: { AutocompleteService: class {
      getPlacePredictions({ input, location, radius }, answer) {
        const near = location ? location.lat + ' within ' + radius : 'anywhere';
        answer([{ description: input + ' ' + near, place_id: 'Trevi' }], 'OK');
      }
    } },
    Size: class {}, Animation: { DROP: 'drop' }, MapTypeId: { SATELLITE: 'from above' },
    event: {
      addListener: (target, event, hear) => void of(target).push([event, hear]),
      clearInstanceListeners: (target) => void noted.listeners.delete(target),
      trigger: (target, event) => of(target).forEach(([name, hear]) => name === event && hear()),
    },
  } };
  initialize_google_map_api();
`;
/**
 * Answers requests to the maps host with the script above. The script ends by calling
 * initialize_google_map_api, so the page must have defined that function by the time it runs.
 */
const serve_script = (page: Page) =>
  page.route('https://maps.googleapis.com/**', (route) =>
    route.fulfill({ contentType: 'text/javascript', body: script }),
  );

const amsterdam = { lat: 52.3676, lng: 4.9041, address: 'Amsterdam' };

test('a map shows the marker of its place, and tells its workflows of a click on it', async ({
  page,
  server,
}) => {
  await serve_script(page);
  const map = {
    single_height: true,
    min_height_css: '200px',
    data_source: amsterdam,
    order: 0,
    initial_zoom: 12,
    map_type: 'SATELLITE',
    disable_zoom_scroll: true,
  };
  // Asks the map element for its zoom, so the text shows what the element believes, while noted
  // shows what the map was told. The test needs both to agree.
  const zoom = value('GetElement', { element_id: 'map' }, { name: 'get_zoom_level' });
  const elements = [
    element('GoogleMap', 'map', map),
    element('Text', 'zoom', { text: zoom, order: 1 }),
    element('Text', 'answer', {
      text: 'Clicked',
      order: 2,
      is_visible: false,
      collapse_when_hidden: true,
    }),
  ];
  const show_answer = on_tap('map', ['ShowElement', { element_id: 'answer' }]);
  // on_tap builds a whole workflow for the element 'map'. Replacing its type keeps the element and
  // the action, but makes it answer to a click on the marker.
  const workflows = [{ ...show_answer, type: 'MapMarkerClicked' }];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  await expect(page.locator('.zoom')).toHaveText('12');
  // Picks plain values out of the first map, since the map itself holds a DOM node and can't be
  // handed to the test as it is.
  const state = () =>
    page.evaluate(`(() => {
      const [{ center, zoom, type, options, node }] = noted.maps;
      const { width, height } = node.getBoundingClientRect();
      return { center, zoom, type, scrolls: options.scrollwheel, moves: options.draggable,
        size: [width, height], markers: noted.markers.map(({ position }) => position) };
    })()`);
  const { lat, lng } = amsterdam;
  // The centre comes from the place alone, without its address. 'from above' is what the served
  // script gives for SATELLITE, so the type has been looked up there and not passed on as a name.
  // Scrolling is off through disable_zoom_scroll, while dragging stays on.
  await expect.poll(state).toEqual({
    center: { lat, lng },
    zoom: 12,
    type: 'from above',
    scrolls: false,
    moves: true,
    size: [390, 200],
    markers: [{ lat, lng }],
  });
  // The served script calls the listeners that were added for this marker under the name 'click',
  // so the test fails if the element listens elsewhere.
  await page.evaluate("google.maps.event.trigger(noted.markers[0], 'click')");
  await expect(page.getByText('Clicked')).toBeVisible();
  // Where its user moves it, it says so.
  await page.evaluate(
    "noted.maps[0].zoom = 5; google.maps.event.trigger(noted.maps[0], 'zoom_changed')",
  );
  // The zoom was set on the map directly, past the element. The text can follow only if the
  // element listens for zoom_changed and reads the map again.
  await expect(page.locator('.zoom')).toHaveText('5');

  // The next page takes over the map, without its markers.
  await page.evaluate(`
    Lib().element.get_page().destroy();
    globalThis.left = noted.markers.length;
    Lib().element.display(appquery.get_page_by_name('index'));
  `);
  // The marker count was noted between taking down the old page and drawing the new one. It was 0
  // then and is 1 again now, while the number of maps made stays 1.
  await expect.poll(() => page.evaluate('noted.markers.length')).toBe(1);
  expect(await page.evaluate('[left, noted.maps.length]')).toEqual([0, 1]);
  // The map taken over still stood at 5 when the old page went, so the initial zoom has to be set
  // on it anew.
  await expect(page.locator('.zoom')).toHaveText('12');
});

test("an app with a map key of its own finds places with the maps' script", async ({
  page,
  server,
}) => {
  await serve_script(page);
  const box = { single_height: true, min_height_css: '40px' };
  // Reads the address object that an element holds and takes its formatted_address, which is the
  // geocoder's answer and not what was typed.
  const address_of = (element_id: string) =>
    value('GetElement', { element_id }, { name: 'get_data' }, { name: 'formatted_address' });
  const elements = [
    element('Input', 'street', {
      ...box,
      content_format: 'geographic_address',
      placeholder: 'Street',
    }),
    element('AutocompleteDropdown', 'place', {
      ...box,
      choices_style: 'geographic_places',
      placeholder: 'Place',
      location: amsterdam,
      radius: 300,
      order: 1,
    }),
    element('Text', 'answer', {
      text: text(address_of('street'), ' and ', address_of('place')),
      order: 2,
    }),
  ];
  await open_page(page, server, {
    pages: [web_page('index', {}, { elements })],
    settings: { general_keys: { google_map_key: 'the-key' } },
  });
  await page.getByPlaceholder('Street').fill('Via Appia');
  // Types key by key, as suggestions are asked for while somebody writes.
  await page.getByPlaceholder('Place').pressSequentially('Foun');
  // The served script builds the suggestion from what it is given, so these words appear only if
  // the typed text, the latitude and the radius all reached it.
  await page.getByText(`Foun ${amsterdam.lat} within 300`).click();
  // The two answers take different ways through the geocoder. The street is looked up by its
  // address and gets ', Rome' added; the chosen place is looked up by its id, 'Trevi', which comes
  // back as it is.
  await expect(page.locator('.answer')).toHaveText('Via Appia, Rome and Trevi');
});

test('a list of things has markers, of which only those change that differ', async ({
  page,
  server,
}) => {
  await serve_script(page);
  // The name carries markup, to see what the info window makes of it. Latitude is what tells the
  // shops apart in the checks, since the longitude is 4 for both.
  const shop = (id: string, lat: number) => ({
    id,
    type: 'custom.shop',
    changes: { name_text: `<b>${id}</b>`, place_geographic_address: { lat, lng: 4, address: id } },
  });
  const field = (display: string, type: string) => ({ display, value: type });
  const properties = {
    single_height: true,
    min_height_css: '200px',
    marker_type: 'list',
    marker_data_type: 'custom.shop',
    location_field: 'place_geographic_address',
    data_source: value('Search', { type_to_find: 'custom.shop' }),
    show_info_window: 'on_click',
    custom_selected_icon: 'upload',
    custom_selected_icon_image: 'https://example.com/chosen.png',
    marker_caption_expression: value('InjectedValue', {}, { name: 'name_text' }),
  };
  server.write([shop('one', 50), shop('two', 51)]);
  await open_page(page, server, {
    pages: [web_page('index', {}, { elements: [element('GoogleMap', 'map', properties)] })],
    user_types: {
      shop: {
        display: 'Shop',
        privacy_role: { everyone: { permissions: { view_all: true, search_for: true } } },
        fields: {
          name_text: field('name', 'text'),
          place_geographic_address: field('place', 'geographic_address'),
        },
      },
    },
  });
  // At the first tries the script may not have run yet, so noted can be missing. A marker without
  // an icon of its own is given as null.
  const markers = () =>
    page.evaluate(
      'globalThis.noted?.markers.map(({ position, icon }) => [position.lat, icon?.url ?? null])',
    );
  // Both points are in the bounds, hence 2 below. The served fitBounds sets the zoom to 20, so the
  // 16 expected there shows that the element brings it back after fitting.
  await expect.poll(markers).toEqual([
    [50, null],
    [51, null],
  ]);
  // It shows them all, but no street.
  expect(await page.evaluate('[noted.maps[0].fitted, noted.maps[0].zoom]')).toEqual([2, 16]);
  await page.evaluate("google.maps.event.trigger(noted.markers[0], 'click')");
  // The click gives the chosen icon to its own marker and leaves the other one without.
  await expect.poll(markers).toEqual([
    [50, 'https://example.com/chosen.png'],
    [51, null],
  ]);
  // The brackets come out escaped, so the name of a shop is shown as text and its tags make no
  // element.
  expect(await page.evaluate('noted.opened.at(-1)')).toBe('&lt;b&gt;one&lt;/b&gt;');
  // Keeps the marker object itself, so that the last check can tell an untouched marker from a new
  // one at the same place.
  await page.evaluate('globalThis.first = noted.markers[0]');
  // Writes the second shop again under its id with another latitude. Its marker must move to 52,
  // while the first keeps its icon, which a marker made anew might lose.
  server.write([shop('two', 52)]);
  await expect.poll(markers).toEqual([
    [50, 'https://example.com/chosen.png'],
    [52, null],
  ]);
  expect(await page.evaluate('first === noted.markers[0]')).toBe(true);
});

test('a map of an older page fills its box', async ({ page, server }) => {
  await serve_script(page);
  // The box is given as four numbers, of which the last two, 300 and 150, have to come back as the
  // width and height of the wrapper. The page, the layout and the window share the width 400.
  const elements = { map: drawn('GoogleMap', [10, 10, 300, 150], { data_source: amsterdam }) };
  const data = flowing(400, elements, [[['map']]]);
  await page.setViewportSize({ width: 400, height: 500 });
  await open_page(page, server, {
    pages: [older_page({ width: 400, height: 300 }, elements, data)],
  });
  const wrapper = page.locator('.GoogleMap .map-wrapper');
  await expect(wrapper).toBeVisible();
  expect(await wrapper.boundingBox()).toMatchObject({ width: 300, height: 150 });
});
