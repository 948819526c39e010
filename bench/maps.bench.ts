/*
 * Measures a map element with 1,000 markers, first drawn and removed as a whole, then kept while a
 * single marker moves. open_map() fills an in-memory database with couriers and prepares the
 * element's definition and properties once. Its draw() can then open a view on the same data as
 * often as needed. settle() follows each drawing and each move, so the work these leave waiting
 * belongs to the round that caused it.
 */
import type { Bench } from './bench.ts';
import { prepare, settle } from './timers.ts';

const COUNT = 1000;
const COURIER = 'custom.courier';
const place = (index: number) => ({ lat: 40 + index / COUNT, lng: 5, address: `Street ${index}` });

/** Each caption has the courier's name, its last stop and a number. */
async function open_map() {
  prepare();
  const { open_view } = await import('../test/world.ts');
  const { add_thing_types, MemoryDB } = await import('../test/memory_db.ts');
  const { value, text } = await import('../example/app/stored_forms.ts');
  const { source } = await import('../test/world.ts');
  const { GoogleMap } = await import('@/core/core_elements/google_map');
  const { transform_element } = await import(
    '@/core/core_elements/core_elements_utilities/element_transformer'
  );
  add_thing_types({ courier: { name: 'text', at: 'geographic_address', parcels: 'number' } });
  const db = new MemoryDB();
  const couriers = Array.from({ length: COUNT }, (_, index) => ({
    name: `Courier ${index}`,
    at: place(index),
    parcels: index % 20,
  }));
  db.add(COURIER, Object.fromEntries(couriers.map((one, index) => [`courier${index}`, one])));
  const ids = couriers.map((_, index) => `courier${index}`);
  for (const id of ids) db._ensure_loading(id);
  const of_courier = (name: string, ...more: object[]) =>
    value('InjectedValue', {}, { name }, ...(more as []));
  // Courier 27 has 27 % 20 = 7 parcels and the expression adds one, so the caption reads "COURIER
  // 27 carries 8".
  const caption = text(
    of_courier('name', { name: 'to_uppercase' }),
    ' carries ',
    of_courier('parcels', { name: 'plus', args: 1 }),
  );
  const data = db.static_list(
    COURIER,
    ids.map((id) => db.get(id)),
  );
  const properties = {
    marker_type: 'list',
    marker_data_type: COURIER,
    data_source: value('Couriers'),
    location_field: 'at',
    show_info_window: 'always',
    marker_caption_expression: caption,
  };
  // The spread passes a shallow copy, so properties set on it do not end up on the imported
  // GoogleMap.
  const definition = transform_element('GoogleMap', { ...GoogleMap });
  return {
    db,
    draw() {
      const view = open_view(
        { map: { type: 'GoogleMap', properties } },
        {
          definitions: { 'Element:GoogleMap': definition },
          sources: { Couriers: source(`list.${COURIER}`, () => data) },
          lib: { db_instance: () => db },
        },
      );
      const [map] = view.children;
      settle();
      // Stops the benchmark if the markers are not all there, as the time of a half-empty map
      // would mean nothing. A missing map throws too, in Object.keys.
      if (Object.keys(map?.state('processed_markers')).length !== COUNT) throw new Error('markers');
      return view;
    },
  };
}

export default {
  'a map of 1,000 markers with captions': {
    async kestro() {
      const { draw } = await open_map();
      // Without destroy(), the views of earlier rounds would stay and add to later ones.
      return () => draw().destroy();
    },
  },
  'one of the 1,000 markers moves': {
    async kestro() {
      const { db, draw } = await open_map();
      draw();
      let moves = 0;
      return () => {
        // The count goes up before it is used, so the first move is to latitude 40.001.
        // Neighbouring rounds always differ in place, also when the count wraps from 999 to 0, so
        // each one is a real change.
        db.get('courier500')
          .child('at')
          .set(place(++moves % COUNT));
        settle();
      };
    },
  },
} satisfies Bench;
