/** An app in which somebody chooses people and writes notes about them, as a phone and web pages of both layouts show it. */
import type { Page } from '@playwright/test';
import { flowing } from '../example/app/older_layout.ts';
import { its, same_thing } from '../example/app/parts/basics.ts';
import {
  type Action,
  type Elements,
  followed_by,
  in_order,
  on_tap,
  type Stored,
  set_states,
  text,
  told_by,
  value,
} from '../example/app/stored_forms.ts';
import type { RunningServer } from '../example/server/server.ts';
import { older_page } from './older_pages.ts';
import { open_app, open_page, view, web_page } from './views.ts';

/**
 * Reads a state of the page `start`. The names in `custom_states` end in an underscore, so
 * chosen('name') reads custom.name_.
 */
const chosen = (state: string) => told_by('start', `custom.${state}_`);
const person = 'custom.person';
/**
 * Used twice: as the data source of the `search` group, and by the action that fills the
 * `workflow` group. It depends on the chosen name, so it finds another person as soon as that
 * state changes.
 */
const search = value(
  'Search',
  {
    type_to_find: person,
    constraints: { 0: { key: 'name_text', constraint_type: 'equals', value: chosen('name') } },
  },
  'first_element',
);

/** How a group may come to show the person who was chosen. */
const ways: Record<string, Stored> = {
  state: { data_source: chosen('person') },
  link: { data_source: followed_by(chosen('visit'), 'of_custom_person') },
  search: { data_source: search },
  workflow: {},
  group: { data_source: told_by('search', 'get_group_data') },
};
export const FRONTS = ['phone', 'web page', 'older page'] as const;
/**
 * These names are also the ids of the groups. `group` takes its person from the element `search`,
 * so a list of shown ways that has `group` needs `search` as well.
 */
export const WAYS = Object.keys(ways);

/**
 * The fields are named after the note: `link` writes to link_text and link_boolean of the person.
 * A name that isn't in `NOTES` would have neither a field nor the permission to bind to it.
 */
const note = (name: string): Elements => ({
  [`${name}_name`]: { type: 'Text', properties: { text: text(`${name}: `, its('name_text')) } },
  [`${name}_note`]: {
    type: 'Input',
    properties: { auto_binding: true, bind_field: `${name}_text`, placeholder: name },
  },
  [`${name}_box`]: {
    type: 'Checkbox',
    properties: { auto_binding: true, bind_field: `${name}_boolean`, label: `${name}?` },
  },
});

const group = (id: string, properties: Stored, elements: Elements): Elements => ({
  [id]: { type: 'Group', properties: { group_type: person, ...properties }, elements },
});

/** Each with another one in it, which shows the same person. */
const charts = (shown: string[]): Elements =>
  Object.assign(
    {},
    ...shown.map((way) => {
      // The prefix keeps ids and fields apart: the group `link` holds link_note and the group
      // link_inner, which holds inner_link_note. Both groups show one person but write to
      // different fields.
      const inner = group(`${way}_inner`, same_thing(person), note(`inner_${way}`));
      return group(way, ways[way] as Stored, { ...note(way), ...inner });
    }),
  );

const LINE = 30;
const WIDTH = 390;
/** Each element under the last, at places of its own, as the older layout needs it. */
function placed(elements: Elements): { elements: Elements; responsive_data: Stored; end: number } {
  // Starts at 0 in each group, so `top` counts from the group's own edge. Groups are measured from
  // the inside out: three lines of 30 and an inner group of three lines make 90 + 90 = 180, and
  // the next element begins at 180.
  let end = 0;
  const all = Object.entries(elements).map(([id, { elements: inside, ...element }]) => {
    const held = inside && placed(inside);
    const place = { left: 0, top: end, width: WIDTH, height: held?.end ?? LINE, min_width: 50 };
    end += place.height;
    const properties = { ...(element.properties as Stored), ...place };
    // For a group, `held` replaces the elements with the placed ones and adds their layout data;
    // for a single line it is undefined and adds nothing. `properties` comes last, since `element`
    // still carries those without a place.
    return [id, { ...element, ...held, properties }] as const;
  });
  const found = Object.fromEntries(all);
  return { elements: found, responsive_data: flowing(WIDTH, found, [[Object.keys(found)]]), end };
}

const about = (id: string) => `1348695171700984260__LOOKUP__${id}`;
/**
 * Two names for each way, such as `state` and `inner_state`. The fields and permissions below
 * cover all of them, even when a test shows only some of the ways.
 */
export const NOTES = WAYS.flatMap((way) => [way, `inner_${way}`]);
/**
 * fields('text', 'text', ['name']) gives name_text, the field that the search compares and the
 * notes show.
 */
const fields = (type: string, ktype: string, names: string[]) =>
  Object.fromEntries(names.map((name) => [`${name}_${type}`, { display: name, value: ktype }]));
/**
 * Each bindable field is listed under its own name, state_text as state_text. The same role serves
 * all three types, though only a person has these fields.
 */
const open_to_all = {
  everyone: {
    permissions: {
      view_all: true,
      search_for: true,
      auto_binding: true,
      binding_fields: Object.fromEntries(
        NOTES.flatMap((name) =>
          ['text', 'boolean'].map((type) => [`${name}_${type}`, `${name}_${type}`]),
        ),
      ),
    },
  },
};
const link = (to: string) => ({ display: to, value: `custom.${to}` });

/** The view and its elements by id, and the people that there are: of each the server knows the notes given. */
export async function open_charts(
  page: Page,
  server: RunningServer,
  front: (typeof FRONTS)[number],
  people: Record<string, Stored>,
  shown = WAYS,
): Promise<void> {
  const names = Object.keys(people);
  // Written before the page or app is opened, so the data is there when it first asks. The ward
  // leads to everybody: for a person `ann` it has ann_custom_person, and ann_custom_visit, whose
  // visit leads back to `ann`.
  server.write([
    {
      id: 'ward',
      type: 'custom.ward',
      changes: Object.fromEntries(
        names.flatMap((name) => [
          [`${name}_custom_person`, about(name)],
          [`${name}_custom_visit`, about(`visit_${name}`)],
        ]),
      ),
    },
    ...names.flatMap((name) => [
      { id: name, type: person, changes: { name_text: name, ...people[name] } },
      { id: `visit_${name}`, type: 'custom.visit', changes: { of_custom_person: about(name) } },
    ]),
  ]);
  const ward = value('Search', { type_to_find: 'custom.ward' }, 'first_element');
  // Each name becomes the id of a button in the same object as `ward`, `chosen` and `charts`, so a
  // person can't have one of these names, nor Close or Open.
  const buttons = [...names, 'Close', 'Open'];
  const elements: Elements = {
    ward: { type: 'Text', properties: { text: text('Ward: ', followed_by(ward, '_id')) } },
    chosen: { type: 'Text', properties: { text: text('Chosen: ', chosen('name')) } },
    ...Object.fromEntries(
      buttons.map((name) => [name, { type: 'Button', properties: { text: `${name}!` } }]),
    ),
    charts: { type: 'Group', properties: {}, elements: charts(shown) },
  };
  const parts = {
    custom_states: {
      name_: { display: 'name', value: 'text' },
      person_: { display: 'person', value: person },
      visit_: { display: 'visit', value: 'custom.visit' },
    },
    workflows: [
      on_tap('Close', ['HideElement', { element_id: 'charts' }]),
      on_tap('Open', ['ShowElement', { element_id: 'charts' }]),
      ...names.map((name) => {
        // One tap sets the name, the person and the visit together, so the groups that depend on
        // different states all move to the same person.
        const states = {
          name_: name,
          person_: followed_by(ward, `${name}_custom_person`),
          visit_: followed_by(ward, `${name}_custom_visit`),
        };
        // The `workflow` group has no data source of its own and is filled by this action alone.
        // It comes after the states are set, because its search reads the chosen name. Where the
        // group isn't shown, the action is left out, as its element wouldn't exist.
        const display: Action = [
          'DisplayGroupData',
          { element_id: 'workflow', data_source: search },
        ];
        return on_tap(
          name,
          set_states('start', states),
          ...(shown.includes('workflow') ? [display] : []),
        );
      }),
    ],
  };
  const user_types = {
    ward: {
      fields: Object.fromEntries(
        names.flatMap((name) =>
          ['person', 'visit'].map((type) => [`${name}_custom_${type}`, link(type)]),
        ),
      ),
      privacy_role: open_to_all,
    },
    visit: { fields: { of_custom_person: link('person') }, privacy_role: open_to_all },
    person: {
      fields: {
        ...fields('text', 'text', ['name', ...NOTES]),
        ...fields('boolean', 'boolean', NOTES),
      },
      privacy_role: open_to_all,
    },
  };
  if (front === 'older page') {
    const { responsive_data, end, elements: drawn } = placed(elements);
    const size = { width: WIDTH, height: end };
    const older = older_page(size, drawn, responsive_data, parts);
    await open_page(page, server, {
      pages: [{ ...older, id: 'start', name: 'start' }],
      user_types,
    });
    return;
  }
  const all = { ...parts, elements: Object.values(in_columns(elements)) };
  if (front === 'phone')
    await open_app(page, server, { views: [view('start', {}, all)], user_types });
  else await open_page(page, server, { pages: [web_page('start', {}, all)], user_types });
}

const column = { container_layout: 'column', fit_height: true, min_height_css: '0px' };
const line = { single_height: true, min_height_css: `${LINE}px` };
const in_columns = (elements: Elements) => in_order(sized(elements));
const sized = (elements: Elements): Elements =>
  Object.fromEntries(
    Object.entries(elements).map(([id, element]) => {
      const { elements: inside } = element;
      // What holds elements grows with them, anything else is one line high. The element's own
      // properties come last and win over these defaults.
      const properties = { ...(inside ? column : line), ...(element.properties as Stored) };
      return [id, { ...element, properties, ...(inside && { elements: sized(inside) }) }];
    }),
  );
