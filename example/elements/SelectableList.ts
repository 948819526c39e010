/*
 * Opens a sheet from a button and offers four choices in it, of which one can be selected. Each
 * choice is a cell whose text comes from its parent, and whose border changes colour while it is
 * selected.
 */
import { by_id, on_tap, value } from '../app/stored_forms.ts';
import { line } from './list_parts.ts';
import { view } from './view.ts';

const column = { container_layout: 'column', fit_height: true };

/**
 * The static choices are parted by newlines. Four of them in 2 columns make 2 rows.
 */
const choices = {
  ...column,
  choices_style: 'static',
  choices: 'Novels\nPoems\nPlays\nEssays',
  fixed_columns: true,
  columns: 2,
};

/**
 * Each cell holds one plain text, hence group_type 'text'; choice_text reads it through
 * ElementParent. The grey border is what the selected state recolours, so the state needs no width
 * or style of its own.
 */
const item = {
  ...column,
  group_type: 'text',
  border_style: 'solid',
  border_width: 1,
  border_color: '#C7C7C7',
  padding_top: 12,
  padding_left: 12,
  padding_bottom: 12,
};

/** Choices in a sheet. */
export const SelectableList = view(
  'SelectableList',
  {
    choose: {
      type: 'Button',
      properties: { text: 'Choose', single_height: true, min_height_css: '48px' },
    },
    choices_sheet: {
      type: 'Sheet',
      properties: { ...column, default_snap_layout: 'fit_content' },
      elements: {
        choices: {
          type: 'SelectableList',
          properties: { ...choices, select_type: 'single' },
          elements: {
            choice: {
              type: 'SelectableListItem',
              properties: item,
              states: {
                0: {
                  name: 'selected',
                  condition: value('ThisElement', {}, 'selected'),
                  properties: { border_color: '#6A2C55' },
                },
              },
              elements: { choice_text: line(value('ElementParent')) },
            },
          },
        },
      },
    },
  },
  { workflows: by_id(on_tap('choose', ['ShowElement', { element_id: 'choices_sheet' }])) },
);
