/*
 * Runs lists, selectable lists and maps against a database in memory, through their registered
 * definitions and without drawing a page. `open` builds a view whose sources read the boxes
 * `bikes` and `wanted`, so a test changes what a source gives by writing a box. `shown` records
 * what an autorun sees, and `asked` evaluates an expression in its stored form. Many reactions to
 * a write come later, which is why those checks go through `expect.poll`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { value } from '../../../example/app/stored_forms.ts';
import { MemoryDB } from '../../../test/memory_db';
import { open_view, type StoredElements, source } from '../../../test/world';

// Runs before the imports, which a plain statement at this place would not, so that each module
// loaded below already finds both globals.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '.';
import { ElementInstance } from '@/core/element_instance';
import { ListWrapper } from '@/db/values/ListWrapper';
import type { EvalContext } from '@/lang/contracts/context';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate } from '@/lang/evaluation/evaluator';
import { shrink_object } from '@/lang/json/shrinks';
import { base } from '@/runtime_versions/base';
import { autorun, Box } from '@/u/shared/async/autorun';
import { registered_elements } from './core_elements_utilities/element_registry';
import { GroupItem } from './shared/group_item_node';

/**
 * The names are collected right here, so the registry has to be filled by the import of `.` before
 * this runs. The definitions themselves are looked up through getters at each use. `enumerable`
 * must be given, because `defineProperties` hides a property from spreads and `Object.keys`
 * without it.
 */
const definitions = Object.defineProperties(
  {},
  Object.fromEntries(
    Object.keys(registered_elements).map((name) => [
      `Element:${name}`,
      { get: () => registered_elements[name], enumerable: true },
    ]),
  ),
);

const BIKE = 'custom.bike';
/**
 * The address is made from the numbers, so `place(1, 5)` has the address `1/5` and two places
 * differ in it as soon as they differ at all.
 */
const place = (lat: number, lng: number) => ({ lat, lng, address: `${lat}/${lng}` });
const field = (ktype: string) => ({ value: ktype, display: ktype });
/**
 * Replaced before each test. `open` passes it on inside a function, so the library gets the
 * database of the running test.
 */
let db: MemoryDB;
const bikes = Box<AuthorValue>(null);
const wanted = Box<AuthorValue>(null);
/**
 * A spy, so that a test can tell from the context's `element` which element has asked the source.
 */
const read_bikes = vi.fn((_properties: AuthorValue, _context: EvalContext) => bikes());

function open(elements: StoredElements): ElementInstance[] {
  const view = open_view(elements, {
    definitions,
    sources: {
      Bikes: source('null', read_bikes),
      Wanted: source('null', () => wanted()),
    },
    lib: { kestro_version: () => 30, db_instance: () => db, rv: () => base },
    app: {
      user_types: {
        bike: {
          display: 'Bike',
          fields: {
            name: field('text'),
            at: field('geographic_address'),
            photo: field('image'),
            gears: field('number'),
          },
        },
      },
    },
  });
  return view.children as ElementInstance[];
}
/**
 * The name serves as the id too, and the rest comes from the position: of `Ada` and `Bo`, Ada gets
 * latitude 1 and 0 gears, Bo latitude 2 and 3 gears.
 */
const add_bikes = (...names: string[]) =>
  db.add(
    BIKE,
    Object.fromEntries(
      names.map((name, index) => [name, { name, at: place(index + 1, 5), gears: index * 3 }]),
    ),
  );

/** What an expression of the view gives. */
const asked = (view: ElementInstance, id: string, ...names: AuthorValue[]): AuthorValue => {
  // A bare string is short for a message without arguments: `'name'` becomes `{ name: 'name' }`.
  // An object is passed as it is, for messages that need `args`.
  const operators = names.map((name) => (typeof name === 'string' ? { name } : name));
  const stored = shrink_object(value('GetElement', { element_id: id }, ...operators));
  const [found] = evaluate(stored, view.prop_eval_context());
  // A list is unwrapped into its entries, so that tests can compare it with a plain array.
  return found instanceof ListWrapper ? found.all() : found;
};

// A new database lets each test use the same ids again. The box outlives a test, so it has to be
// emptied by hand.
beforeEach(() => {
  db = new MemoryDB();
  bikes(null);
});

/**
 * Keeps the value of each run, oldest first. The first run happens within the call, so a test may
 * look at the array at once. The autorun isn't stopped and may go on running during later tests.
 */
const shown = <T>(read: () => T): T[] => {
  const values: T[] = [];
  autorun(() => values.push(read()));
  return values;
};
/**
 * Gives undefined and not an empty array when there is no list, since `?.` ends the whole chain.
 */
const titles = (list: AuthorValue) => list?.all().map((bike: AuthorValue) => bike._id());

test('a list shows what its data source gives, and follows it', async () => {
  add_bikes('Ada', 'Bo');
  const [list, short] = open({
    all: { type: 'VerticalList', properties: { group_type: BIKE, data_source: value('Bikes') } },
    short: { type: 'ShortList', properties: { group_type: BIKE, data_source: value('Bikes') } },
  }) as [ElementInstance, ElementInstance];
  const lists = [list, short].map((one) => shown(() => titles(one.state('list_data'))));
  // As long as the source gives null, the state holds no list and `titles` gives undefined,
  // whereas the message `get_list_data` answers with an empty list.
  expect(lists).toEqual([[undefined], [undefined]]);
  expect(asked(list, 'all', 'get_list_data')).toEqual([]);
  expect(asked(list, 'all', 'get_loading_status')).toBeNull();

  bikes(db.static_list(BIKE, [db.get('Ada'), db.get('Bo')]));
  await expect.poll(() => lists.map((seen) => seen.at(-1))).toEqual(Array(2).fill(['Ada', 'Bo']));
  expect(asked(list, 'all', 'get_list_data', 'name', { name: 'join', args: ' and ' })).toBe(
    'Ada and Bo',
  );

  // A list set by message goes before the source. Sending the message without a list shows
  // nothing, which is not the same as `clear_list`: only that one returns to what the source
  // gives, here Ada and Bo.
  short.message('set_list_data', db.static_list(BIKE, [db.get('Bo')]));
  await expect.poll(() => lists[1]?.at(-1)).toEqual(['Bo']);
  short.message('set_list_data');
  await expect.poll(() => lists[1]?.at(-1)).toBeUndefined();
  short.message('clear_list');
  await expect.poll(() => lists[1]?.at(-1)).toEqual(['Ada', 'Bo']);
});

test('lists of views stand only in views of their kind', () => {
  const offered = (view_type: string, is_mobile = true) => {
    const root = { is_mobile: () => is_mobile, get_static_property: () => view_type };
    return ['VerticalList', 'SectionList', 'HorizontalList'].filter((type) =>
      (registered_elements[type] as ElementDefinition).condition?.(root as AuthorValue),
    );
  };
  expect(offered('vertical_list')).toEqual(['VerticalList', 'HorizontalList']);
  expect(offered('section_list')).toEqual(['SectionList', 'HorizontalList']);
  expect(offered('scrollable')).toEqual(['HorizontalList']);
  // The view type fits here and `of_views` doesn't look at the platform, so this covers the
  // platform check that the registered definitions have besides their own condition.
  expect(offered('vertical_list', false)).toEqual([]);
});

/**
 * The typed text mixes outer spaces, an empty line and both kinds of line end, and has `red`
 * twice. Read properly it is red, green, blue, red: trimmed, without the empty line, but with the
 * duplicate.
 */
const choices = (properties: object) => ({
  type: 'SelectableList',
  properties: { choices_style: 'static', choices: ' red \n\ngreen\r\nblue\nred', ...properties },
  elements: { cell: { type: 'SelectableListItem' } },
});

test.each(['ShortList', 'SelectableList'])('%s: typed choices are called choices', (type) => {
  const captions = ['static', 'dynamic'].map((choices_style) => {
    // Both type fields are set, so the same properties serve either kind of list.
    const properties = { choices_style, group_type: BIKE, dynamic_type: BIKE };
    const [list] = open({ list: { type, properties } }) as [ElementInstance];
    const messages: Record<string, AuthorValue> = {};
    list.element.E.add_specific_messages?.(messages, list.element);
    return messages.get_list_data.description;
  });
  expect(captions).toEqual(["'s list of choices", "'s List of Bikes"]);
});

test('a selectable list tells what is chosen', () => {
  const [list] = open({ colours: choices({ select_type: 'multi' }) }) as [ElementInstance];
  const chosen = (name: string, ...more: AuthorValue[]) => asked(list, 'colours', name, ...more);
  expect(chosen('get_list_data')).toEqual(['red', 'green', 'blue', 'red']);
  expect(chosen('list_of_selected_choices')).toEqual([]);
  // Positions count from 1, and 9 lies beyond the four choices, so it is passed over. The chosen
  // ones come in the order of choosing, 3 and 1 giving blue and red. The others keep the order of
  // the list, and the second red is among them because position 4 wasn't chosen.
  list.state('value', [3, 1, 9]);
  expect(chosen('list_of_selected_choices')).toEqual(['blue', 'red']);
  expect(chosen('list_of_selected_choices', 'first_element', 'to_uppercase')).toBe('BLUE');
  expect(chosen('list_of_unselected_choices')).toEqual(['green', 'red']);

  add_bikes('Ada', 'Bo');
  const dynamic = { choices_style: 'dynamic', dynamic_type: BIKE, data_source: value('Bikes') };
  const [of_bikes] = open({ bikes: choices(dynamic) }) as [ElementInstance];
  bikes(db.static_list(BIKE, [db.get('Ada'), db.get('Bo')]));
  // Without `multi` the answer is a single thing instead of a list, and null before anything is
  // chosen.
  expect(asked(of_bikes, 'bikes', 'selected_choices')).toBeNull();
  of_bikes.state('value', [2]);
  expect(asked(of_bikes, 'bikes', 'selected_choices', 'name')).toBe('Bo');
});

// A default is matched by its value, so `red` chooses both places where it stands, 1 and 4,
// although this list isn't set to `multi`. A text that isn't offered and a number choose nothing.
test.each<[default_value: AuthorValue, number[]]>([
  [undefined, []],
  ['red', [1, 4]],
  ['grey', []],
  [5, []],
])('the default %s chooses %j', (default_value, positions) => {
  const [list] = open({ colours: choices({ default: default_value }) }) as [ElementInstance];
  const { get_starting_content } = list.element.E;
  expect(shown(() => get_starting_content?.(list))).toEqual([positions]);
});

test('things and numbers are chosen by a default, or a list of them', () => {
  add_bikes('Ada', 'Bo', 'Cy');
  const all = ['Ada', 'Bo', 'Cy'].map((id) => db.get(id));
  // A case holds the entries, their type, the default and the positions expected. Positions come
  // in the order of the entries: the default Cy, Ada gives 1, 3. Zero has to count as a default
  // and not as a missing one, and the dates must match by their time, since the two for 7 are
  // separate objects.
  const cases: [AuthorValue[], string, AuthorValue, number[]][] = [
    [all, BIKE, db.get('Bo'), [2]],
    [all, BIKE, db.static_list(BIKE, [all[2], all[0]]), [1, 3]],
    [[5, 0, 7], 'number', 0, [2]],
    [[new Date(5), new Date(7)], 'date', db.static_list('date', [new Date(7)]), [2]],
  ];
  for (const [items, dynamic_type, default_value, positions] of cases) {
    // Both boxes are written before the view opens, so the first run of the autorun already has
    // the answer and exactly one value is recorded.
    bikes(db.static_list(dynamic_type, items));
    wanted(default_value);
    const properties = {
      choices_style: 'dynamic',
      dynamic_type,
      data_source: value('Bikes'),
      default: value('Wanted'),
    };
    const [list] = open({ items: choices(properties) }) as [ElementInstance];
    expect(shown(() => list.element.E.get_starting_content?.(list))).toEqual([positions]);
  }
});

// Without `mandatory` an empty selection passes, and without `multi` two are too many. For `exact`
// the count has to be met: 1 of 2 fails. The bounds of a `range` work one without the other; the
// lower one is missed by 1 only if it lies above, and the upper bound 2 still allows 2.
test.each<[object, number, boolean]>([
  [{}, 0, true],
  [{ mandatory: true }, 0, false],
  [{}, 2, false],
  [{ select_type: 'multi' }, 3, true],
  [{ select_type: 'multi', multi_select_type: 'exact', exact_selection: 2 }, 1, false],
  [{ select_type: 'multi', multi_select_type: 'exact', exact_selection: 2 }, 2, true],
  [{ select_type: 'multi', multi_select_type: 'range', range_selection_min: 1 }, 1, false],
  [{ select_type: 'multi', multi_select_type: 'range', range_selection_max: 2 }, 2, true],
])('with %j the selection of %i is valid: %s', (properties, count, is_valid) => {
  const [list] = open({ colours: choices(properties) }) as [ElementInstance];
  // Positions from 1 on: a count of 3 gives `[1, 2, 3]`.
  const selected = Array.from({ length: count }, (_, index) => index + 1);
  expect(shown(() => list.element.E.content_validated?.(selected, list))).toEqual([is_valid]);
});

test('an entry tells whether it is selected, and whether it can be, without the list', async () => {
  const properties = {
    choices_style: 'dynamic',
    data_source: value('Bikes'),
    select_type: 'multi',
    multi_select_type: 'exact',
    exact_selection: 2,
  };
  const [list] = open({ bikes: choices(properties) }) as [ElementInstance];
  const [template] = list.children as [ElementInstance];
  const cells = [0, 1, 2].map((num) => {
    // The entries are made by hand, as no list is drawn here. `GroupItem` gets a number from 0,
    // whereas `cell_index` counts from 1, like the positions in the list's `value`.
    const cell = new ElementInstance(new GroupItem(template, 0, num, list), 'run');
    cell.state('cell_index', num + 1);
    cell.register_self(list);
    return cell;
  });
  const of_item = (cell: ElementInstance, name: string) =>
    evaluate(shrink_object(value('ThisElement', {}, { name })), cell.prop_eval_context())[0];
  const seen = shown(() =>
    cells.map((cell) => ['selected', 'is_disabled'].map((name) => of_item(cell, name))),
  );
  expect(seen).toEqual([Array(3).fill([false, false])]);
  // Forgets the calls made while the entries were set up, so that only those caused by the new
  // selection are counted. The check at the end then shows that an entry answers from the
  // selection, without having the list's source read again.
  read_bikes.mockClear();
  // With two chosen the exact number is reached, so the second entry becomes disabled. The chosen
  // first and third stay enabled and can still be given up.
  list.state('value', [1, 3]);
  await expect
    .poll(() => seen.at(-1))
    .toEqual([
      [true, false],
      [false, true],
      [true, false],
    ]);
  // Lists of other tests may still follow the source.
  expect(read_bikes.mock.calls.filter(([, { element }]) => element === list)).toEqual([]);
  expect(of_item(cells[1] as ElementInstance, 'isnt_selected')).toBe(true);
});

test('new elements bring what they hold, each time under new ids', () => {
  const made = ['HorizontalList', 'ShortList', 'SelectableList', 'ShortList'].map((type) => {
    const children = registered_elements[type]?.generate_default_children();
    // Takes the first entry of the record, whose key is the new element's id.
    const [[id, child]] = Object.entries<AuthorValue>(children) as [[string, AuthorValue]];
    return { id, type: child.type, inside: Object.keys(child.elements).length };
  });
  expect(made.map(({ type, inside }) => [type, inside])).toEqual([
    ['HorizontalListItem', 2],
    ['ShortListItem', 1],
    ['SelectableListItem', 1],
    ['ShortListItem', 1],
  ]);
  // `ShortList` is made twice above, so ids that were fixed for each type would leave fewer than
  // four.
  expect(new Set(made.map(({ id }) => id)).size).toBe(4);
});

/**
 * Opens a map of bikes, each captioned with its name. The given properties come last and so
 * replace the ones here.
 */
const map = (properties: object = {}) =>
  open({
    map: {
      type: 'GoogleMap',
      properties: {
        marker_type: 'list',
        marker_data_type: BIKE,
        data_source: value('Bikes'),
        location_field: 'at',
        show_info_window: 'always',
        marker_caption_expression: value('InjectedValue', {}, { name: 'name' }),
        ...properties,
      },
    },
  })[0] as ElementInstance;
/**
 * Cuts a marker down to its id, latitude and title. The longitude is left out, so a change in it
 * alone wouldn't be noticed.
 */
const markers = (instance: ElementInstance) =>
  Object.values<AuthorValue>(instance.state('processed_markers')).map(({ id, position, title }) => [
    id,
    position.lat,
    title,
  ]);

test('a map has a marker for each thing with a place, and follows one that moves', async () => {
  add_bikes('Ada', 'Bo');
  // Cy has no `at`, so the list holds three things but the map gets only two markers.
  db.add(BIKE, { Cy: { name: 'nowhere' } });
  const instance = map();
  const seen = shown(() => markers(instance));
  bikes(
    db.static_list(
      BIKE,
      ['Ada', 'Bo', 'Cy'].map((id) => db.get(id)),
    ),
  );
  await expect
    .poll(() => seen.at(-1))
    .toEqual([
      ['Ada', 1, 'Ada'],
      ['Bo', 2, 'Bo'],
    ]);
  const marker = Object.values<AuthorValue>(instance.state('processed_markers'))[0];
  // Looks for the key itself: an `icon` that is there but undefined would fail as well.
  expect('icon' in marker).toBe(false);
  // Changes a field of one thing while the source goes on giving the same list, so the marker has
  // to follow the thing itself.
  db.get('Bo').child('at').set(place(40, 5));
  await expect.poll(() => seen.at(-1)?.at(-1)).toEqual(['Bo', 40, 'Bo']);

  // Markers set by message replace those of the source until `clear_marker_data`, after which both
  // bikes are back.
  instance.message('set_marker_data', db.static_list(BIKE, [db.get('Bo')]));
  await expect.poll(() => seen.at(-1)).toEqual([['Bo', 40, 'Bo']]);
  instance.message('clear_marker_data');
  await expect.poll(() => seen.at(-1)).toHaveLength(2);
  instance.message('set_marker_selection', db.get('Ada'));
  expect(asked(instance, 'map', 'get_currently_selected_marker', 'name')).toBe('Ada');
});

test('a map stays where its user has moved it, until a workflow moves it', async () => {
  add_bikes('Ada', 'Bo');
  bikes(
    db.static_list(
      BIKE,
      ['Ada', 'Bo'].map((id) => db.get(id)),
    ),
  );
  const instance = map();
  const seen = shown(() => [
    instance.state('map_center_address')?.lat,
    instance.state('zoom_level'),
  ]);
  // Before anybody moves the map, its centre is the place of the first marker, Ada at latitude 1,
  // and no zoom level is set.
  await expect.poll(() => seen.at(-1)).toEqual([1, null]);
  instance.state('map_center_address', place(7, 7));
  instance.state('zoom_level', 14);
  db.get('Ada').child('at').set(place(9, 9));
  // Waits until the marker has moved to 9. Checked any earlier, a centre of 7 could merely mean
  // that the change hadn't arrived yet.
  await expect.poll(() => markers(instance)[0]?.[1]).toBe(9);
  expect(seen.at(-1)).toEqual([7, 14]);

  const fixed = { manual_setting: true, center: place(3, 3), initial_zoom: 5 };
  // The message goes before the place the user chose: 7 and 14 give way to 3 and 5.
  instance.message('map_adjust_zoom', fixed);
  await expect.poll(() => seen.at(-1)).toEqual([3, 5]);
});

test('without a type, or anything to show, lists and maps are empty', () => {
  const lists = ['VerticalList', 'ShortList', 'SelectableList'];
  const elements = [...lists, 'GoogleMap'].map((type) => [type, { type }]);
  // The ids are the type names, and one instance is enough, since expressions evaluated in its
  // context can reach the other elements of the view by id.
  const [any] = open(Object.fromEntries(elements)) as [ElementInstance];
  expect(lists.map((id) => asked(any, id, 'get_list_data'))).toEqual([[], [], []]);
  expect(asked(any, 'GoogleMap', 'get_zoom_level')).toBe(10);
});
