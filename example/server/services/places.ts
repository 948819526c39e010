import type { Routes } from '../answer.ts';
import { anything, body_of, type Shape, table } from '../body.ts';

interface Place {
  id: string;
  lat: number;
  lng: number;
  zone: string;
  /** Street number, street, city, county, state, its code, zip code, country, its code. */
  parts: [string, string, string, string, string, string, string, string, string];
}

const places: Place[] = [
  {
    id: 'place-berlin',
    lat: 52.51627,
    lng: 13.3777,
    zone: 'Europe/Berlin',
    parts: ['1', 'Pariser Platz', 'Berlin', '', 'Berlin', 'BE', '10117', 'Germany', 'DE'],
  },
  {
    id: 'place-sydney',
    lat: -33.87271,
    lng: 151.20569,
    zone: 'Australia/Sydney',
    parts: [
      '12/3',
      'King Street',
      'Sydney',
      'City of Sydney',
      'New South Wales',
      'NSW',
      '2000',
      'Australia',
      'AU',
    ],
  },
  {
    id: 'place-london',
    lat: 51.50335,
    lng: -0.12772,
    zone: 'Europe/London',
    parts: [
      '10',
      'Downing Street',
      'London',
      'Greater London',
      'England',
      'England',
      'SW1A 2AA',
      'United Kingdom',
      'GB',
    ],
  },
];

const address = ({ parts: [number, street, city, , , , zip, country] }: Place) =>
  `${number} ${street}, ${city} ${zip}, ${country}`;

const part = (type: string, long_name: string, short_name = long_name) => ({
  types: [type],
  long_name,
  short_name,
});

function geocoded(place: Place) {
  const [number, street, city, county, state, state_code, zip, country, country_code] = place.parts;
  return {
    formatted_address: address(place),
    place_id: place.id,
    geometry: { location: { lat: place.lat, lng: place.lng } },
    address_components: [
      part('street_number', number),
      part('route', street),
      part('locality', city),
      part('administrative_area_level_2', county),
      part('administrative_area_level_1', state, state_code),
      part('country', country, country_code),
      part('postal_code', zip),
    ].filter(({ long_name }) => long_name),
  };
}

type Query = Record<string, string | number | undefined>;

function matching(text: unknown): Place[] {
  const words =
    String(text ?? '')
      .toLowerCase()
      .match(/[\w/]+/g) ?? [];
  return places.filter((place) => {
    const known = address(place).toLowerCase();
    return words.length > 0 && words.every((word) => known.includes(word));
  });
}

/** Within about ten kilometres. */
const near = (lat: unknown, lng: unknown) =>
  places.filter((p) => Math.abs(p.lat - Number(lat)) < 0.1 && Math.abs(p.lng - Number(lng)) < 0.1);

/** The nearest place that is known; else the empty text. */
export function address_near(lat: number, lng: number): string {
  const [place] = near(lat, lng);
  return place ? address(place) : '';
}

const results = (found: Place[]) =>
  found.length ? { status: 'OK', results: found.map(geocoded) } : { status: 'ZERO_RESULTS' };

function timezone_at(place: Place | undefined, timestamp: number) {
  if (!place) return { status: 'ZERO_RESULTS' };
  const at = new Date(timestamp * 1000);
  if (Number.isNaN(at.getTime())) return { status: 'INVALID_REQUEST' };
  const offset_in = (month: number) => offset(place.zone, new Date(Date.UTC(2025, month, 1)));
  const rawOffset = Math.min(offset_in(0), offset_in(6));
  const timeZoneName = new Intl.DateTimeFormat('en', { timeZone: place.zone, timeZoneName: 'long' })
    .formatToParts(at)
    .find(({ type }) => type === 'timeZoneName')?.value;
  return {
    status: 'OK',
    timeZoneId: place.zone,
    timeZoneName,
    rawOffset,
    dstOffset: offset(place.zone, at) - rawOffset,
  };
}

/** Seconds ahead of UTC. */
function offset(timeZone: string, at: Date): number {
  const local = new Date(`${at.toLocaleString('en-US', { timeZone })} UTC`);
  return Math.round((local.getTime() - at.getTime()) / 60000) * 60;
}

const answers: Record<string, (query: Query) => unknown> = {
  geocode: ({ place_id, address: text }) =>
    results(place_id ? places.filter(({ id }) => id === place_id) : matching(text)),
  geocode_latlong: ({ lat, lng }) => results(near(lat, lng)),
  timezone: ({ latitude, longitude, timestamp }) =>
    timezone_at(near(latitude, longitude)[0], Number(timestamp)),
  autocomplete: ({ input }) => ({
    status: 'OK',
    predictions: matching(input).map((place) => ({
      description: address(place),
      place_id: place.id,
      structured_formatting: { main_text: `${place.parts[0]} ${place.parts[1]}` },
    })),
  }),
};

/** What the map services answer, for three places in the world. */
export function ask_maps(query: Query): unknown {
  const type = String(query.request_type);
  const answer = Object.hasOwn(answers, type) ? answers[type] : undefined;
  return answer ? answer(query) : { status: 'INVALID_REQUEST' };
}

export function place_routes(): Routes {
  const ask = async (request: Request) =>
    Response.json(ask_maps(await body_of(request, table(anything as Shape<Query[string]>))));
  return { 'POST /api/1.1/geolocation/google_proxy': ask, 'POST /api/1.1/places': ask };
}
