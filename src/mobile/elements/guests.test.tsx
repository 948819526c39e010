// @vitest-environment happy-dom
import '@/mobile/prelude';
import { act, createElement } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { draw, settle } from '../../../test/draw';
import { open_view } from '../../../test/world';

// Renders nothing but records its props, which is how the test of credentials sees what a page was
// given.
vi.mock('@/platform/web_page', () => ({ WebPage: vi.fn(() => null) }));
/**
 * Calls of vi.mock are lifted above the imports, so an object their factories use has to be
 * hoisted as well.
 */
const map = vi.hoisted(() => ({ fitToCoordinates: vi.fn(), animateCamera: vi.fn() }));
const marker = vi.hoisted(() => ({ redraw: vi.fn() }));
vi.mock('@/platform/maps', () => ({
  GoogleMapView: vi.fn(({ ref }) => {
    // Fills the ref as a real map would, so that the element's calls on it land in the mocks
    // above.
    ref.current = map;
    return null;
  }),
  Marker: vi.fn(({ ref }) => {
    ref.current = marker;
    return null;
  }),
}));

import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { register_logger } from '@/logger';
import { GoogleMapView, Marker } from '@/platform/maps';
import { WebPage } from '@/platform/web_page';
import { GoogleMapElement } from './GoogleMap';
import { ImageMarker } from './ImageMarker';
import { PluginElement } from './PluginElement';
import { WebViewImpl } from './WebViewImpl';

const log = vi.fn();
beforeEach(() => {
  log.mockClear();
  register_logger({ log });
});

const BASE = 'https://books.example/';
const lib = { location: { get_server_base: () => BASE } } as AuthorValue;

// The first draw has no data, so join is called on undefined and throws the TypeError expected
// below. Once data is set, the same component draws "1+2".
test('an element of a plugin whose code fails stays empty alone, until its properties change', async () => {
  const report_code_failure = vi.fn();
  const sunset = { background_style: 'gradient', background_gradient_from: '#ff0000' };
  const view = open_view(
    { chart: { type: 'charts-Pie', properties: sunset } },
    {
      lib,
      definitions: {
        'Element:charts-Pie': {
          field_names: {},
          is_mobile_plugin: true,
          get_context_object: () => ({ libraries: {} }),
          get_instance_object: () => ({}),
          report_code_failure,
          get_properties_object: (instance: ElementInstance) => ({ data: instance.state('data') }),
        },
      },
    },
  );
  const [chart] = view.children as [ElementInstance & { rn_component?: AuthorValue }];
  chart.rn_component = () => (props: { data: string[] }) =>
    createElement('p', {}, props.data.join('+'));
  // React also prints errors thrown in a render, which would clutter the output of a test that
  // provokes one.
  const console_error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const drawn = await draw(
    <>
      <p>before</p>
      <PluginElement instance={chart} />
    </>,
  );
  // The paragraph beside the plugin is still there: the failure did not take its sibling down.
  expect(drawn.text()).toBe('before');
  expect(report_code_failure).toHaveBeenCalledExactlyOnceWith(chart, expect.any(TypeError));
  chart.state('data', ['1', '2']);
  await settle();
  expect(drawn.text()).toBe('before1+2');
  // The plugin's background is drawn too, not just its content.
  expect(drawn.html()).toContain('linear-gradient');
  console_error.mockRestore();
});

test("only the app's own pages are shown with its credentials", async () => {
  const view = open_view({}, { lib });
  const credential = { username: 'shop', password: 'open sesame' };
  globalThis.kestro_webview_credentials = credential;
  await draw(<WebViewImpl instance={view} href={`${BASE}index`} zoomDisabled={false} />);
  // Looks up the latest props at each call, since may_open and the address change with every
  // render.
  const shown = () => vi.mocked(WebPage).mock.lastCall?.[0];
  expect(shown()).toMatchObject({ address: `${BASE}index`, credential });

  // Needs act, as a refused address sets state and draws another page.
  const go = (address: string) => act(async () => shown()?.may_open?.(address));
  // From one page of the app to another the web view may go on by itself, so no state changes and
  // act isn't needed.
  expect(shown()?.may_open?.(`${BASE}cart`)).toBe(true);
  await go('https://elsewhere.example/');
  expect(shown()).toMatchObject({ address: 'https://elsewhere.example/', credential: undefined });
  // The way back crosses the border again: the foreign page refuses the address, and a page with
  // the credentials is drawn for it.
  await go(`${BASE}cart`);
  expect(shown()).toMatchObject({ address: `${BASE}cart`, credential });
  // The global outlives this test, so it is emptied for the next ones.
  globalThis.kestro_webview_credentials = undefined;
});

test('a map shows all its markers once it is ready and has some, and then stays', async () => {
  const view = open_view(
    { trips: { type: 'GoogleMap', properties: { marker_type: 'list' } } },
    { lib, definitions: { 'Element:GoogleMap': { field_names: {} } } },
  );
  const [trips] = view.children as [ElementInstance];
  // Puts markers at the given latitudes, keyed by them: mark(1, 2) sets the keys "1" and "2", both
  // at longitude 5.
  const mark = async (...places: number[]) => {
    const marker = (lat: number) => ({
      position: { lat, lng: 5 },
      kestro_marker_equals: () => false,
    });
    trips.state('processed_markers', Object.fromEntries(places.map((at) => [at, marker(at)])));
    await settle();
  };
  await draw(<GoogleMapElement instance={trips} />);
  await mark(1, 2);
  // Markers alone are not enough while the map has not reported that it is ready.
  expect(map.fitToCoordinates).not.toHaveBeenCalled();
  // The mocked map never becomes ready by itself, so its callback is called by hand.
  await act(async () => vi.mocked(GoogleMapView).mock.lastCall?.[0].onMapReady?.());
  await mark(1, 2, 3);
  // One call with two places: the map was fitted when it became ready, and the third marker did
  // not fit it again.
  expect(map.fitToCoordinates.mock.calls.map(([places]) => places)).toEqual([
    [
      { latitude: 1, longitude: 5 },
      { latitude: 2, longitude: 5 },
    ],
  ]);
});

test('a marker that gets another picture is drawn again', async () => {
  const data = { key: 'home', position: { lat: 1, lng: 5 }, onPress() {} };
  const marker_of = (name: string) => (
    <ImageMarker uri={`https://books.example/${name}.png`} data={data} useGoogleMaps />
  );
  // No picture is really loaded here, so the handler of the marker's child is called in its place.
  // It is read from the last render to belong to the current picture.
  const load = () => {
    const drawn: AuthorValue = vi.mocked(Marker).mock.lastCall?.[0];
    return act(async () => drawn.children.props.onLoad());
  };
  const { redraw } = await draw(marker_of('plain'));
  await load();
  // Polled, because the redraw need not have happened by the time the load handler returns.
  await expect.poll(() => marker.redraw).toHaveBeenCalledTimes(1);
  await redraw(marker_of('selected'));
  await load();
  // The count runs on from the first picture, so 2 means exactly one more redraw for the second.
  await expect.poll(() => marker.redraw).toHaveBeenCalledTimes(2);
});
