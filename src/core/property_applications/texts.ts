import { with_defaults } from './fields';
import { application } from './PropertyApplication';

export const Font = application('Font', {
  field_names: with_defaults({
    font_family: 'var(--font_default)',
    font_weight: '400',
    // Of elements stored before family and weight were two.
    font_face: undefined,
    font_size: 14,
    font_color: '#000000',
    font_alignment: 'left',
    bold: false,
    italic: false,
    underline: false,
  }),
  transition_properties: { font_size: 'font-size', font_color: 'color' },
});

export const FontShadow = application('FontShadow', {
  field_names: with_defaults({
    textshadow: false,
    textshadow_horizontal: 1,
    textshadow_vertical: 1,
    textshadow_blur: 1,
    textshadow_color: '#AAAAAA',
  }),
  transition_properties: { textshadow: 'text-shadow' },
});

export const FontSpacing = application('FontSpacing', {
  field_names: { letter_spacing: {}, line_height: {}, word_spacing: {} },
  transition_properties: {
    letter_spacing: 'letter-spacing',
    line_height: 'line-height',
    word_spacing: 'word-spacing',
  },
});

export const PlaceholderColor = application('PlaceholderColor', {
  field_names: with_defaults({ placeholder_color: '#9B9B9B' }),
});
