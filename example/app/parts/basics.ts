/** Texts, buttons and fields in the look of the app, and how they are put together. */
import { colour } from '../look.ts';
import {
  type Elements,
  followed_by,
  type Message,
  type Stored,
  text,
  told_by,
  value,
} from '../stored_forms.ts';
import type { styles } from '../styles.ts';

type StyleOf<Type extends string> = keyof typeof styles extends infer Name
  ? Name extends `${Type}_${infer Short}_`
    ? Short
    : never
  : never;

/** What readers have written counts as it stands, brackets and all. */
export const words = (style: StyleOf<'Text'>, words: unknown, properties: Stored = {}) => ({
  type: 'Text',
  style: `Text_${style}_`,
  properties: { text: words, fit_height: true, no_bbcode: true, ...properties },
});

export const button = (style: StyleOf<'Button'>, words: unknown, properties: Stored = {}) => ({
  type: 'Button',
  style: `Button_${style}_`,
  properties: {
    text: words,
    ...(properties.icon ? { button_type: 'label_icon' } : {}),
    ...height(52),
    ...properties,
  },
});

/** Something to fill in. */
export const field = (
  type: 'Input' | 'MultiLineInput' | 'DateInput' | 'Dropdown',
  placeholder: string,
  properties: Stored = {},
) => ({
  type,
  style: `${type}_field_`,
  properties: { placeholder, ...height(52), ...properties },
});

/** What is filled in goes into the field of the thing around it, here and on the server. */
export const saved_in = (bind_field: string) => ({ auto_binding: true, bind_field });

export const width = (points: number) => ({
  single_width: true,
  min_width_css: `${points}px`,
  max_width_css: `${points}px`,
});

export const height = (points: number) => ({
  single_height: true,
  min_height_css: `${points}px`,
  max_height_css: `${points}px`,
});

/** The margins of a view, for what a list holds: it reaches from edge to edge. */
export const sides = { padding_left: 20, padding_right: 20 };

const group =
  (container_layout: 'row' | 'column') =>
  (gap: number, elements: Elements, properties: Stored = {}) => ({
    type: 'Group',
    properties: {
      container_layout,
      background_style: 'none',
      use_gap: true,
      row_gap: gap,
      column_gap: gap,
      fit_height: true,
      min_height_css: '0px',
      min_width_css: '0px',
      ...properties,
    },
    elements,
  });

/** Elements side by side. */
export const row = group('row');
/** Elements one under the other. */
export const column = group('column');

/** A field of the thing that the group around the element shows. */
export const its = (field: string, ...more: Message[]) =>
  value('ElementParent', {}, { name: field }, ...more);

/** What a cell shows, for the workflows of what stands in it. */
export const of_cell = (cell: 'VerticalListItem' | 'HorizontalListItem', ...more: Message[]) =>
  value('ElementAncestor', { ancestor_type: cell, fetch_data: true }, ...more);

/** After a yes or no: the one for yes, the other for no. */
export const yes_or_no = (yes: unknown, no: unknown): Stored => ({
  name: 'format_boolean',
  properties: { formatting_for_true: yes, formatting_for_false: no },
});

/** After a number: the one text for 1, the other for all else. */
export const one_or_more = (one: string, more: string): Stored[] => [
  { name: 'equals', args: 1 },
  yes_or_no(one, more),
];

const page_width = (...more: Message[]) =>
  value('PageData', { name: 'Current Page Width' }, ...more);
/** A view that has no width yet isn't narrow. */
export const is_narrow = page_width(
  { name: 'less_than', args: 375 },
  { name: 'and_', args: page_width({ name: 'greater_than', args: 0 }) },
);

export const is_offline = value('PageData', { name: 'IsOffline' });
export const is_online = value('PageData', { name: 'IsOffline' }, 'is_false');

/** An element that is gone, and leaves its place, while the condition holds. */
export const hidden_when = (
  condition: unknown,
  { properties, states = {}, ...element }: Elements[string],
): Elements[string] => ({
  ...element,
  properties: { ...(properties as Stored), collapse_when_hidden: true },
  states: {
    ...(states as Stored),
    [Object.keys(states as Stored).length]: {
      name: 'hidden',
      condition,
      properties: { is_visible: false },
    },
  },
});

/** An element that is there, and takes its place, only while the condition holds. */
export const only_when = (
  condition: unknown,
  { properties, states = {}, ...element }: Elements[string],
): Elements[string] => ({
  ...element,
  properties: { ...(properties as Stored), is_visible: false, collapse_when_hidden: true },
  states: {
    ...(states as Stored),
    [Object.keys(states as Stored).length]: {
      name: 'shown',
      condition,
      properties: { is_visible: true },
    },
  },
});

/** Holds once the thing has come, or that there is none: a condition that waits for data doesn't. */
export const is_known = (thing: Stored): Stored =>
  followed_by(thing, 'is_empty', { name: 'or_', args: followed_by(thing, 'is_not_empty') });

/** Says that the thing is on its way. */
export const loading_until = (thing: Stored, properties: Stored = {}): Elements[string] =>
  hidden_when(is_known(thing), words('second', 'Loading…', properties));

/** For a group: it shows the thing that the group around it shows, which is of that type. */
export const same_thing = (group_type: string): Stored => ({
  group_type,
  data_source: value('ElementParent'),
});

/**
 * An input under its label. `refusal` stands below it while its user has to correct it. One that is
 * `saved_in` the thing around the two names the type of that: an input sees no further than its group.
 */
export const labelled = (
  id: string,
  label: string,
  element: Elements[string],
  refusal?: string,
  group_type?: string,
): Elements[string] => {
  const { auto_binding } = element.properties as Stored;
  if (auto_binding && !group_type) throw new Error(`${id} is saved in a thing of which type?`);
  return column(
    6,
    {
      [`${id}_label`]: words('label', label),
      [id]: { name: label, ...element },
      ...(refusal && { [`${id}_refused`]: refused(id, refusal) }),
    },
    group_type ? same_thing(group_type) : {},
  );
};

const refused = (id: string, refusal: string) =>
  only_when(
    told_by(id, 'isnt_valid'),
    row(6, {
      [`${id}_warning`]: icon('phosphor fill warning-circle', colour('destructive'), 20),
      [`${id}_refusal`]: words('second', refusal, { font_color: colour('destructive') }),
    }),
  );

export const icon = (name: unknown, icon_color: unknown, size = 24): Elements[string] => ({
  type: 'Icon',
  properties: {
    icon: name,
    icon_color,
    vert_alignment: 'center',
    ...width(size),
    ...height(size),
  },
});

/** One of the pictures that the app's server draws. */
export const picture = (name: string, aspect_ratio_height: number): Elements[string] => ({
  type: 'Image',
  properties: {
    src: text(value('PageData', { name: 'Website Home' }), `pictures/${name}.svg`),
    use_aspect_ratio: true,
    aspect_ratio_width: 100,
    aspect_ratio_height,
  },
});
