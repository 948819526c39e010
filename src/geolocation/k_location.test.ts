/*
 * Runs the geolocation code against a real example server, from typed addresses and stored texts
 * to operators, time zones and distances. The setup puts in a library whose location service
 * forwards each request to that server and records its body in `asked`, so tests can prove whether
 * an answer came from the cache. Most lookups throw while data is loading, so `ready` wraps them
 * and computes again. The server, the cache and `asked` are shared by all tests, which is why they
 * compare request counts taken before and after a step.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { type Key, WaitFor } from '@/u/shared/async/k_async';
import { NotReadyError } from '@/u/shared/errors';
import { type RunningServer, startServer } from '../../example/server/server';
import { install_test_lib, operate } from '../../test/data_types';
import { init } from './client_geolocation';
import { get_address_place_autocomplete } from './current_position';
import * as geolocation_service from './geolocation_service';
import {
  convert_to_old_format,
  ensure_valid_location,
  from_address,
  from_place_id,
  geographic_distance,
  get_address,
  is_equal,
} from './k_location';

// Where a window exists, the code runs on a phone or in a page.
const alert = vi.hoisted(() => {
  // Hoisted above the imports, so both globals are already in place when the imported modules are
  // evaluated.
  const told = vi.fn();
  vi.stubGlobal('isNativeRuntime', true);
  vi.stubGlobal('window', { alert: told });
  return told;
});

let server: RunningServer;
const asked: Record<string, AuthorValue>[] = [];

beforeAll(async () => {
  // This has to come before init() below: once a service is registered, the error can no longer be
  // provoked.
  expect(() => geolocation_service.request_timezone({})).toThrow(
    'Request Timezone Called before init',
  );
  server = await startServer();
  install_test_lib({
    location: {
      post(uri, data, done) {
        asked.push(data as Record<string, AuthorValue>);
        // The second handler of the last `then` passes a failed fetch or unreadable JSON to `done`
        // as its error. An exception thrown by `done` itself does not call it again.
        fetch(uri.replace('server:/', server.url), { method: 'POST', body: JSON.stringify(data) })
          .then((response) => response.json())

          .then((reply) => done?.(null, reply), done);
        return {};
      },
    },
  });
  init();
});
afterAll(() => server.close());

/** Computes again whenever what was still loading has arrived, as a watcher does. */
async function ready<T>(compute: () => T): Promise<T> {
  try {
    return compute();
  } catch (signal) {
    // Only a NotReadyError means "try later"; anything else is a real failure and rejects. One
    // compute may wait several times, for a different key each time.
    if (!(signal instanceof NotReadyError)) throw signal;
    await new Promise<void>((resume) => WaitFor(signal.not_ready_key as Key, resume));
    return ready(compute);
  }
}

const position = { lat: -33.87271, lng: 151.20569 };
const king_street = '12/3 King Street, Sydney 2000, Australia';
/**
 * Needs neither server nor init: without an address there are no components to look up, so the
 * text is just the geohash and "/".
 */
const old_form = convert_to_old_format(position);

test('a typed address is geocoded, also one with a "/" in it', async () => {
  // "12" before the slash is far shorter than a geohash, so the text is geocoded and not decoded
  // as the old form.
  const address = await ready(() => from_address('12/3 king street'));
  expect(address).toMatchObject({
    ...position,
    address: king_street,
    placeId: 'place-sydney',
    components: {
      'street number': '12/3',
      city: 'Sydney',
      'state code': 'NSW',
      country: 'Australia',
    },
  });
  const requests = asked.length;
  // The same object comes back at once, without `ready` and without another request.
  expect(from_address('12/3 king street')).toBe(address);
  expect(asked).toHaveLength(requests);
  expect(asked.at(-1)).toMatchObject({ appname: 'test-app', language: 'fr_fr' });
  expect((await ready(() => from_place_id('place-berlin'))).components.city).toBe('Berlin');
});

test('what is no address comes back, what is not found is null and told', async () => {
  // Null, the empty text and the number pass through unchanged, and a position already counts as
  // an address, so nothing is geocoded.
  expect([null, '', position, 5].map((value) => from_address(value))).toEqual([
    null,
    '',
    position,
    5,
  ]);
  expect(await ready(() => from_address('Atlantis', true))).toBeNull();
  expect(alert).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('ZERO_RESULTS'));
});

test('the old form keeps the whole address and no empty tail', async () => {
  expect(old_form).toMatch(/^[0-9b-hjkmnp-z]{15}\/$/);
  // Passing true leaves the components out, so these reads only take the text apart and need no
  // `ready`.
  const read = (text: string) => ensure_valid_location(text, true)?.address;
  expect(read(`${old_form}${king_street}`)).toBe(king_street);
  expect(read(`${old_form}${king_street}/undefined`)).toBe(king_street);
  // The search for "/{" goes from the left, so the whole record parses before the "/{" inside the
  // city's name is reached.
  expect(read(`${old_form}${king_street}/{"city":"A/{B"}`)).toBe(king_street);
  // "{b" is no JSON record, so it stays part of the address.
  expect(read(`${old_form}a/{b`)).toBe('a/{b');
  // Six characters are no whole geohash, so the text is not taken for the old form.
  expect(read('r3gx2f/12')).toBeUndefined();
  const written = await ready(() => convert_to_old_format({ ...position, address: king_street }));
  const again = await ready(() => ensure_valid_location(written));
  expect(again).toMatchObject({ address: king_street, components: { city: 'Sydney' } });
  // The text holds the position rounded to five decimals and as a geohash, so it is compared to
  // four decimals, not exactly.
  expect([again?.lat, again?.lng]).toEqual([
    expect.closeTo(position.lat, 4),
    expect.closeTo(position.lng, 4),
  ]);
});

test('the same place', async () => {
  const named = { lat: 0, lng: 0, address: 'Here' };
  // Equal names decide, even though the latitudes are a degree apart.
  expect(is_equal(named, { ...named, lat: 1 })).toBe(true);
  expect(is_equal(named, 'Here')).toBe(true);
  // No address is found for these points, so both names are empty and the coordinates decide.
  const [sea, other_sea] = [
    { lat: 0, lng: -30 },
    { lat: 0, lng: -40 },
  ];
  expect(await ready(() => is_equal(sea, { ...sea }))).toBe(true);
  expect(await ready(() => is_equal(sea, other_sea))).toBe(false);
  // Both names are empty here too, but the empty text has no coordinates, so 0 is compared with
  // undefined.
  expect(await ready(() => is_equal(sea, ''))).toBe(false);
  expect(await ready(() => get_address(position))).toBe(king_street);
});

test.each([
  ['formatted_address', null, king_street],
  ['extract_from_address', { component_to_extract: 'zip code' }, '2000'],
  ['extract_from_address', { component_to_extract: 'constructor' }, ''],
  ['latitude', null, position.lat],
  ['timezone', null, 'Australia/Sydney'],
  ['raw_offset', null, 600],
  ['distance_from', { origin_address: { lat: 51.50335, lng: -0.12772 }, unit: 'kms' }, 16990],
  ['distance_from', null, null],
  ['google_map_link', null, 'https://www.google.com/maps?q=-33.87271,151.20569'],
  ['apple_map_link', null, 'https://maps.apple.com/?sll=-33.87271,151.20569'],
  ['is_empty', null, false],
])("an address's %s with %j", async (operator, given, result) => {
  const found = await ready(() => operate('geographic_address', operator, position, given));
  // Numbers above 1000 are rounded to tens, so 16987 would pass as 16990. Smaller ones, such as
  // 600 or the latitude, must match exactly.
  expect(typeof found === 'number' && found > 1000 ? Math.round(found / 10) * 10 : found).toBe(
    result,
  );
});

test('links to maps name the place when it is known', () => {
  const link = (more: object) =>
    operate('geographic_address', 'google_map_link', { ...position, ...more });
  expect(link({ address: 'A & B' })).toContain('/place/A+%26+B/@-33.87271,151.20569,15z');
  expect(link({ address: 'A', placeId: 'x' })).toContain('place_id:x');
});

test('one answer serves a position for a day', async () => {
  const requests = () => asked.filter((request) => request.request_type === 'timezone').length;
  const before = requests();
  const ask = (timestamp: number) =>
    ready(() =>
      geolocation_service.request_timezone({
        latitude: 51.5,
        longitude: -0.13,
        timestamp,
        request_type: 'timezone',
      }),
    );
  // Midnight UTC in seconds; month 6 is July. Nine and seventeen o'clock fall on the same day, so
  // the second question sends no request.
  const day = Date.UTC(2025, 6, 1) / 1000;
  expect(await ask(day + 9 * 3600)).toMatchObject({ timeZoneId: 'Europe/London', dstOffset: 3600 });
  await ask(day + 17 * 3600);
  expect(requests()).toBe(before + 1);
});

test('what no service has answered is asked for again after a minute', async () => {
  const zone = { latitude: 52.5, longitude: 13.4, timestamp: 5, request_type: 'timezone' };
  const ask = () => [
    ready(() => geolocation_service.request_timezone({ ...zone })),
    ready(() => from_address('1 Pariser Platz, Berlin')),
  ];
  // The spy still starts the real timers; it only records them, so that the one-minute callbacks
  // can be found below.
  const timers = vi.spyOn(globalThis, 'setTimeout');
  const path = '/api/1.1/geolocation/google_proxy';
  // Twice, because `ask` sends two requests.
  server.misbehave({ path, cut: true });
  server.misbehave({ path, cut: true });
  expect(await Promise.all(ask())).toEqual([undefined, null]);
  const before = asked.length;
  // Within the minute the failures are remembered: same answers, no new request.
  expect(await Promise.all(ask())).toEqual([undefined, null]);
  expect(asked).toHaveLength(before);

  const forget = timers.mock.calls.filter(([, delay]) => delay === 60_000);
  timers.mockRestore();
  expect(forget).toHaveLength(2);
  // Running the callbacks by hand stands for the minute passing; the next `ask` then reaches the
  // server.
  for (const [callback] of forget) (callback as () => void)();
  expect(await Promise.all(ask())).toMatchObject([
    { timeZoneId: 'Europe/Berlin' },
    { placeId: 'place-berlin' },
  ]);
});

test('suggestions for typed text', async () => {
  const suggest = (input: string) =>
    new Promise((take) => get_address_place_autocomplete({ input }, take));
  expect(await suggest('downing')).toMatchObject([{ place_id: 'place-london' }]);
  expect(await suggest('nowhere')).toEqual([]);
});

test('plain values of plugin code', async () => {
  const type = ktypes.get('geographic_address');
  const deferred = type.JS_to_kestro('1 Pariser Platz');
  // The text is only geocoded when the deferred value is cast, which is why the cast needs
  // `ready`.
  expect((await ready(() => type.cast(deferred))).placeId).toBe('place-berlin');
  expect(type.JS_to_kestro(position)).toEqual(position);
  const at_sea = { lat: 0, lng: -30 };
  const given = await ready(() => type.get_JS_object(at_sea));
  expect(type.cast(type.JS_to_kestro(given))).toEqual(at_sea);
  // A missing or NaN coordinate makes the value empty, whereas the wrong types below throw.
  expect(
    [{ lat: 1 }, { lat: 1, lng: Number.NaN }, null].map((one) => type.JS_to_kestro(one)),
  ).toEqual([null, null, null]);
  for (const wrong of [5, true, { lat: '1', lng: '2' }]) {
    expect(() => type.JS_to_kestro(wrong)).toThrow('Expected a geographic address as either');
  }
  expect(await ready(() => type.get_JS_object(position))).toEqual({
    ...position,
    address: king_street,
  });
});

test('distances', () => {
  const [london, berlin] = [
    { lat: 51.50335, lng: -0.12772 },
    { lat: 52.51627, lng: 13.3777 },
  ];
  // A precision of -1 allows a difference of less than 5, here in kilometres; without a unit the
  // result is in miles.
  expect(geographic_distance(london, berlin, 'kms')).toBeCloseTo(930, -1);
  expect(geographic_distance(london, berlin)).toBeCloseTo(578, -1);
  expect(geographic_distance(london, london)).toBe(0);
});

test('another category may not take the requests over', () => {
  // Repeating the same init is allowed; only a different registration throws.
  init();
  expect(() => geolocation_service.init('server', {} as never)).toThrow(
    'Conflicting initializes called!',
  );
});
