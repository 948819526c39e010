/*
 * Shows inputs for longer text: in the view with a live count of characters, in the page with one
 * that grows.
 */
import { text, value } from '../app/stored_forms.ts';
import { page, view } from './view.ts';

const padding = { padding_left: 12, padding_right: 12, padding_top: 12, padding_bottom: 12 };

/**
 * 'length' is applied to the text that was read, so 'tea' gives '3 characters'.
 */
export const MultiLineInput = view('MultiLineInput', {
  notes: {
    type: 'MultiLineInput',
    properties: { ...padding, single_height: true, min_height_css: '120px', placeholder: 'Notes' },
  },
  notes_length: {
    type: 'Text',
    properties: {
      fit_height: true,
      text: text(value('GetElement', { element_id: 'notes' }, 'get_data', 'length'), ' characters'),
    },
  },
});

/**
 * notes_grow leaves out single_height, which would hold it at a fixed height.
 */
export const MultiLineInput_page = page('MultiLineInput', {
  notes: {
    type: 'MultiLineInput',
    properties: { ...padding, single_height: true, min_height_css: '120px', placeholder: 'Notes' },
  },
  notes_grow: {
    type: 'MultiLineInput',
    properties: { ...padding, fit_height: true, placeholder: 'As high as what is written' },
  },
});
