/*
 * Defines a reusable note and a view that places it twice, with a button that unfolds the second
 * one. The texts of a placement travel in as param_title and param_words, and of_note reads them
 * inside the definition. Unfolding goes through the event note_unfolds, which sets custom.open_ to
 * true and so makes the words visible. A tap on the title raises that event from inside, the
 * button raises it from outside.
 */
import { by_id, type Elements, in_order, on_tap, value } from '../app/stored_forms.ts';
import { view } from './view.ts';

/**
 * Asks for the definition's id, not for that of a placement. The name must match a parameter with
 * param_ before it, or a state with custom. before it, as in 'param_title' and 'custom.open_'.
 */
const of_note = (name: string) => value('GetElement', { element_id: 'note_definition' }, { name });
const box = { container_layout: 'column', use_gap: true, row_gap: 8, fit_height: true };
const button = (caption: string) => ({
  type: 'Button',
  properties: { text: caption, single_height: true, min_height_css: '48px' },
});

/**
 * The id doubles as the name. Readers and placements put param_ before it: parameter('words', '')
 * is filled and read as param_words, so renaming one means changing all three places.
 */
const parameter = (param_id: string, default_value: string) => ({
  param_id,
  param_name: param_id,
  editor_type: 'DynamicValue',
  ktype_id: 'text',
  default_value,
});

/** A note that unfolds: what it says comes from whoever places it. */
export const note_definition = {
  id: 'note_definition',
  name: 'Note',
  type: 'CustomDefinition',
  properties: {
    custom_element_platform: 'mobile',
    element_version: 5,
    responsive_version: 1,
    ...box,
    background_style: 'bgcolor',
    bgcolor: '#F7E7EE',
    border_roundness: 20,
    padding_top: 16,
    padding_right: 16,
    padding_bottom: 16,
    padding_left: 16,
    parameters: { 0: parameter('title', 'Nothing in particular'), 1: parameter('words', '') },
  },
  custom_states: { open_: { id: 'note_open', display: 'open', value: 'boolean' } },
  elements: in_order({
    note_title: { type: 'Text', properties: { text: of_note('param_title'), font_size: 17 } },
    note_words: {
      type: 'Text',
      properties: { text: of_note('param_words'), is_visible: of_note('custom.open_') },
    },
    note_keep: button('Keep as a book'),
  }),
  workflows: by_id(
    on_tap('note_title', ['TriggerCustomEvent', { custom_event: 'note_unfolds' }]),
    on_tap('note_keep', [
      'NewThing',
      {
        thing_type: 'custom.book',
        initial_values: { 0: { key: 'title_text', value: of_note('param_title') } },
      },
    ]),
    {
      id: 'note_unfolds',
      type: 'CustomEvent',
      properties: { event_name: 'Unfold' },
      actions: {
        0: {
          id: 'note_opens',
          type: 'SetCustomState',
          properties: {
            element_id: 'note_definition',
            custom_state: 'custom.open_',
            value: true,
          },
        },
      },
    },
  ),
};

/**
 * custom_id has to equal the id of note_definition, since that is the link between a placement and
 * its content.
 */
const placed = (title: string, words: string) => ({
  type: 'CustomElement',
  properties: {
    custom_id: 'note_definition',
    fit_height: true,
    min_width_css: '0px',
    param_title: title,
    param_words: words,
  },
});

/**
 * The workflow of the view names second_note and unfold as strings, so these keys and those
 * strings must change together.
 */
const elements: Elements = {
  first_note: placed('Birthday', 'Emma wishes for a book'),
  second_note: placed('Shopping', 'Bread, butter, paper'),
  unfold: button('Unfold the second'),
};

/** One definition, placed twice: each placement has its own state. */
export const CustomElement = view('CustomElement', elements, {
  workflows: by_id(
    on_tap('unfold', [
      'TriggerCustomEventFromReusable',
      { element_id: 'second_note', custom_event: 'note_unfolds' },
    ]),
  ),
});
