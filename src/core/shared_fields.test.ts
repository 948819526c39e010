/*
 * Tests the fields that several element types share, in the classic form as rows and in the
 * redesigned form as metadata. One small app with a page, a mobile view and a few data types is
 * opened before each test. The tests then find elements by id, ask which fields are offered or
 * valid, and compare the messages about mismatched types. Edits are not read back from the app:
 * the editor host records them, and told() returns them in order.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { value } from '../../example/app/stored_forms';
import { editor_host } from '../../test/editor_host';
import { open_world, source } from '../../test/world';

// Hoisted above the imports, so that window exists when the imported modules are evaluated.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import { evaluate_condition } from '@/client/debugger/evaluate_condition';
import { DropdownContents } from '@/editor/dropdown_contents';
import type { ElementView } from '@/editor/host';
import type { EditorField, FieldsMetadata } from '@/lang/contracts/fields';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import { or_throw } from '@/lib';
import * as rows from './shared_fields';
import * as metadata from './shared_fields_metadata';

/**
 * The names say what a source answers with: a single thing, a list, plain text, or a list of a
 * structure whose description is encoded in the type id itself.
 */
const sources = {
  ABook: 'custom.book',
  APoem: 'custom.poem',
  AnOde: 'custom.ode',
  Books: 'list.custom.book',
  Poems: 'list.custom.poem',
  Words: 'text',
  Answer: `list.struct.${btoa('{"caption":"Answer","definition":{}}')}`,
};
/** Properties by the name of the source that each reads. */
const reads = Object.fromEntries(Object.keys(sources).map((name) => [name, value(name)]));
/**
 * The list carries a further message, which lets a later test see that an edit keeps what follows
 * the source.
 */
const sorted = value('Books', {}, { name: 'sorted' });

const field = (display: string, ktype_id = 'text') => ({ display, value: ktype_id });
const binds = { auto_binding: true, bind_field: 'title_text', show_alert_on_sucess: true };
const input = (id: string, properties = {}) => ({ id, type: 'Input', properties });
/**
 * Children are stored by id. The id serves as the name too, which is why messages below begin with
 * "Books's" or "Plain's".
 */
const element = (id: string, type: string, properties: object, ...elements: { id: string }[]) => ({
  id,
  type,
  properties,
  name: id,
  elements: Object.fromEntries(elements.map((one) => [one.id, one])),
});

/**
 * The two axes differ in cross_axis_repeat alone. The input in the repeated one binds to the
 * table's type, custom.book, while the one in the head is not offered auto_binding.
 */
const table = element(
  'table',
  'Table',
  { group_type: 'custom.book' },
  element(
    'head',
    'TableCrossAxis',
    { cross_axis_repeat: false },
    element('title', 'TableCell', {}, input('in_head', binds)),
  ),
  element(
    'row',
    'TableCrossAxis',
    { cross_axis_repeat: true },
    element('cell', 'TableCell', {}, input('in_row', binds)),
  ),
);
/**
 * The group named plain declares no type, so an input inside it falls back to the page's type,
 * user. The group named moods declares an option set, which gives no type to write to. One alert
 * stands directly on the page and one inside a repeating group.
 */
const page = element(
  'page',
  'Page',
  { page_item_type: 'user', responsive_version: 1, ...reads },
  element(
    'books',
    'Group',
    { group_type: 'custom.book', data_source: sorted, ...reads },
    input('in_books', binds),
  ),
  element('moods', 'Group', { group_type: 'option.mood' }, input('in_moods', binds)),
  element('plain', 'Group', reads, input('in_plain', binds)),
  element('done', 'Alert', {}),
  element('list', 'RepeatingGroup', {}, element('each', 'Alert', {})),
  table,
);
/**
 * Its input carries the same binding properties as the others, yet it is offered no binding at
 * all.
 */
const view = {
  ...element('view', 'Page', {}, input('on_phone', binds)),
  is_mobile_view: true,
};

const containers = { field_names: { group_type: {} }, can_have_children: true };
/**
 * Offers book and poem but not ode, as the types that a container or page can be switched to.
 */
const offers_types = (): EditorField[] => {
  const ids = ['custom.book', 'custom.poem'];
  const set = DropdownContents.no_sections(() => ids.map((id) => ({ display: id, value: id })));
  return ['group_type', 'page_item_type'].map((name) => ({ name, set }));
};

let host: ReturnType<typeof editor_host>;
/**
 * Works only once a world is open, so it must be called inside a test and not while the cases are
 * being listed.
 */
const find = (id: string) => or_throw().app().element(id) as GenericElement;

// Some tests overwrite get_static_property on an element they find, so the world and the recording
// host are set up anew each time. Of the privacy roles only owner allows auto-binding, and only
// for title_text. The types poem and ode have display names that differ in the first letter's case
// alone.
beforeEach(() => {
  host = editor_host();
  open_world({
    lib: host.lib,
    sources: Object.fromEntries(
      Object.entries(sources).map(([name, type]) => [name, source(type, () => null)]),
    ),
    definitions: {
      'Element:Page': { field_names: {}, fields: offers_types },
      'Element:Group': { ...containers, fields: offers_types },
      'Element:RepeatingGroup': { ...containers, is_repeating: true },
    },
    app: {
      pages: { page } as AuthorValue,
      mobile_views: { view } as AuthorValue,
      user_types: {
        user: { display: 'User', fields: {} },
        book: {
          display: 'Book',
          fields: { title_text: field('title'), pages_number: field('pages', 'number') },
          privacy_role: {
            everyone: { permissions: { auto_binding: false } },
            owner: {
              permissions: {
                auto_binding: true,
                binding_fields: { 0: 'title_text', length: 1 } as AuthorValue,
              },
            },
          },
        },
        poem: { display: 'Poem', fields: {} },
        ode: { display: 'poem', fields: {} },
      },
      option_sets: { mood: { display: 'Mood' } },
    },
  });
});

test.each([
  ['in_books', 'custom.book'],
  ['in_row', 'custom.book'],
  ['in_plain', 'user'],
  ['in_moods', null],
])('what the input %s writes to is of the type %s', (id, expected) => {
  // The nearest declared type counts: in_books has it from its group, in_row from the table and
  // in_plain from the page.
  expect(rows.get_element_autobind_type(find(id))).toBe(expected);
});

/**
 * Labels are told by the first ten characters of their text, which makes 'The parent' out of a
 * longer sentence; other rows are told by name.
 */
const shown_rows = (element: GenericElement, fields: EditorField[]) =>
  fields
    .filter((row) => evaluate_condition(row.condition, element))
    .map((row) => (row.editor === 'Label' ? row.label_text?.slice(0, 10) : row.name));
/**
 * A field without a condition applies to every element.
 */
const that_apply = (element: GenericElement, fields: FieldsMetadata) =>
  Object.keys(fields).filter((name) => fields[name]?.condition?.(element) ?? true);

const bound = ['bind_field', 'show_alert_on_sucess', 'alert_element', 'alert_message'];

// For in_moods the classic form adds a label after the switch, while the redesigned one shows the
// switch alone.
test.each([
  ['in_books', ['auto_binding', ...bound], ['auto_binding', ...bound]],
  ['in_row', ['auto_binding', ...bound], ['auto_binding', ...bound]],
  ['in_head', bound, bound],
  ['in_moods', ['auto_binding', 'The parent'], ['auto_binding']],
  ['on_phone', [], []],
])('the panel of the input %s offers its binding', (id, classic, redesigned) => {
  const element = find(id);
  expect(shown_rows(element, rows.get_binding_properties(element))).toEqual(classic);
  expect(that_apply(element, metadata.get_binding_properties(element))).toEqual(redesigned);
});

// The label is the second row. Clicking it selects the group around the input, as that is where
// the type is missing.
test('where no type is declared, a click leads to the element that can declare it', () => {
  const [, label] = rows.get_binding_properties(find('in_moods'));
  label?.click_cb?.();
  expect(host.told()).toEqual([
    ['canvas.select', 'moods', 'overwrite'],
    ['set_edited_element', 'moods'],
  ]);
});

// The owner may write title_text, so there is nothing to warn of, nor is there for a name that the
// type does not have. No role lists pages_number.
test('an author is warned of fields that nobody may write to in this way', () => {
  const warning = (name: string) => rows.get_privacy_warning_caption('custom.book', name);
  expect([warning('title_text'), warning('lost')]).toEqual([undefined, undefined]);
  expect(warning('pages_number')).toContain('of type Book and the field pages, but');
});

// A null list of types accepts a field of either type, and '_all' passes even where only numbers
// are allowed. A field that the type lacks fails in both respects.
test.each<[object, string[] | null, boolean]>([
  [{ bind_field: 'title_text' }, null, true],
  [{ bind_field: 'title_text' }, ['number'], false],
  [{ bind_field: 'pages_number' }, ['number'], true],
  [{ bind_field: '_all' }, ['number'], true],
  [{ bind_field: 'lost' }, null, false],
])('that an input is bound by %j, of the types %j, is valid: %s', (properties, types, valid) => {
  const element = find('in_books');
  // The element now answers with the properties of the case alone; those not listed come back
  // undefined.
  Object.assign(element, { get_static_property: (name: string) => Object(properties)[name] });
  const { bind_field } = metadata.get_binding_properties(element, () => types);
  expect(bind_field?.validate?.(element)).toBe(valid);
});

// Only an alert outside the repeating group qualifies. An alert within it, an element of another
// type and an unknown id are all refused.
test.each([
  ['done', true],
  ['each', false],
  ['books', false],
  ['nobody', false],
])('the alert %s can tell of success: %s', (id, valid) => {
  const element = find('in_books');
  Object.assign(element, { get_static_property: () => id });
  const { alert_element } = metadata.get_binding_properties(element);
  expect(alert_element?.validate?.(element)).toBe(valid);
});

/**
 * What data_source should become: first_element is appended behind sorted, so the first item is
 * taken after sorting.
 */
const first_of_sorted = {
  type: 'Books',
  properties: {},
  next: {
    type: 'Message',
    name: 'sorted',
    next: { type: 'Message', name: 'first_element' },
  },
};

// Messages appear for another offered type and for a list where a single thing belongs. Text gives
// none, and neither does ode, which the dropdown does not offer. The last two entries of a case
// are the button's caption and the edits that it makes.
test.each<[string, string, string | undefined, string?, unknown[]?]>([
  ['books', 'ABook', undefined],
  ['books', 'Words', undefined],
  ['books', 'AnOde', undefined],
  [
    'books',
    'APoem',
    "Books's content type is book. The data you're setting now is type poem.",
    "Click to change books's content type to type poem",
    [
      ['set_property', 'books', 'group_type', 'custom.poem'],
      ['commit', 'books'],
    ],
  ],
  ['plain', 'ABook', "Plain's content type is not set. The data you're setting now is type book."],
  [
    'books',
    'Books',
    "The data you're displaying is a list of Books, while it should be a single Book.",
    'Click to use the first item of this list',
    [
      ['set_property', 'books', 'data_source', first_of_sorted],
      ['commit', 'books'],
    ],
  ],
])('a container %s given %s: %s', (id, name, message, button_caption, edits) => {
  const container = find(id);
  // The check and its edit hang on the second of the container's fields; the empty default lets a
  // missing field end in a failed expectation instead of a thrown error.
  const [, { value_setter } = {}] = rows.container_fields(container);
  const property = container.property(name);
  const issue = value_setter?.generate_message(property);
  expect(issue?.message).toBe(message);
  // Cases without edits end here, so the button's caption is not compared for them.
  if (!edits) return;
  expect(issue?.button_caption).toBe(button_caption);
  value_setter?.property_modifier(property);
  expect(host.told()).toEqual(edits);
});

// The page is first of type user. Once it answers custom.ode, page and data would both read as
// poem, so the message says another poem. A list of a structure needs no message, while a list of
// books still does.
test('types of the same name are told apart, and outside answers are no issue', () => {
  const page = find('page') as Root;
  expect(rows.get_generate_message_page(page, page.property('ABook'))?.message).toBe(
    "Page's content type is user. The data you're sending now is type book.",
  );
  Object.assign(page, { get_static_property: () => 'custom.ode' });
  expect(rows.get_generate_message_page(page, page.property('APoem'))).toEqual({
    message: "Page's content type is poem. The data you're sending now is another poem.",
    button_caption: "Click to change page's content type to another poem",
  });
  const asks = (name: string) =>
    rows.no_need_to_show_message_container_elements(find('books'), name);
  expect(['Answer', 'Books'].map(asks)).toEqual([true, false]);
});

// A list is compared by the type of its items. A single poem gives no message here, although the
// same property does on a container.
test.each([
  ['books', 'Books', undefined],
  ['books', 'APoem', undefined],
  ['books', 'Poems', "The type is book. The data you're setting now is type poem."],
  ['plain', 'Poems', "The type is not set. The data you're setting now is type poem."],
])('of a list in %s that is given %s, both forms say: %s', (id, name, message) => {
  const node = find(id);
  const property = node.property(name);
  const classic = rows.get_generate_message_list_elements(
    node,
    property,
    'group_type',
    'the type',
    'setting',
  );
  // The redesigned form works on a view instead of an element. This one passes reads and writes on
  // to the node, but answers with the property of the case whatever name is asked for.
  const view: ElementView = {
    node,
    get_static_property: (asked) => node.get_static_property(asked),
    get_property: () => property,
    set_property: (...given) => node.set_property(...given),
    commit: () => undefined,
  };
  const redesigned = metadata.get_generate_message_list_elements(
    view,
    'group_type',
    'the type',
    'setting',
  );
  expect([classic?.message, redesigned?.message]).toEqual([message, message]);
  rows.set_group_type_list_elements(node, property, 'group_type');
  const type = name === 'Books' ? 'custom.book' : 'custom.poem';
  // The item type is written, not the list type: Poems, of type list.custom.poem, sets
  // custom.poem. Only the first recorded edit is compared.
  expect(host.told()[0]).toEqual(['set_property', id, 'group_type', type]);
});

// The option drops keep_current_page_params from the rows; the metadata is asked without it and
// still lists that field.
test('parameters of a link are offered once they are switched on', () => {
  const fields = rows.add_parameters_to_link({ dont_keep_current_page_params: true });
  const link = find('in_plain');
  expect(shown_rows(link, fields)).toEqual(['add_parameters']);
  expect(that_apply(link, metadata.add_parameters_to_link())).toEqual([
    'add_parameters',
    'keep_current_page_params',
  ]);
  // With every property now true, add_parameters counts as switched on and url_parameters follows.
  Object.assign(link, { get_static_property: () => true });
  expect(shown_rows(link, fields)).toEqual(['add_parameters', 'url_parameters']);
  const never = () => false;
  // The condition passed in governs both rows, so they stay hidden even though the switch is on.
  expect(shown_rows(link, rows.add_parameters_to_link({ condition: never }))).toEqual([]);
});

// Each animation field waits for the one before it: collapse_when_hidden brings
// collapse_animation, which brings animation_type. In the case with the fixed layout
// overflow_scroll is gone, and the alert, being no group, is offered nothing.
test.each([
  ['books', {}, ['overflow_scroll']],
  ['books', { collapse_when_hidden: true }, ['collapse_animation', 'overflow_scroll']],
  [
    'books',
    { collapse_when_hidden: true, collapse_animation: true, container_layout: 'fixed' },
    ['collapse_animation', 'animation_type'],
  ],
  ['done', {}, []],
])('the group %s with %j offers %j', (id, properties, expected) => {
  const group = find(id);
  Object.assign(group, { get_static_property: (name: string) => Object(properties)[name] });
  expect(shown_rows(group, rows.group_element_fields(group))).toEqual(expected);
});
