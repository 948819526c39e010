/*
 * Declares the text fields in four groups, so that an element type can take the font without its
 * shadow, spacing or placeholder colour. Each group carries its defaults and, apart from the
 * placeholder, the CSS properties that animate.
 */
import { application } from './PropertyApplication';

/**
 * Only size and colour have a transition entry; family, weight and alignment change without one.
 */
export const Font = application('Font', {
  field_names: {
    font_family: { default: 'var(--font_default)' },
    font_weight: { default: '400' },
    // Of elements stored before family and weight were two.
    font_face: {},
    font_size: { default: 14 },
    font_color: { default: '#000000' },
    font_alignment: { default: 'left' },
    bold: { default: false },
    italic: { default: false },
    underline: { default: false },
  },
  transition_properties: { font_size: 'font-size', font_color: 'color' },
});

/**
 * The one entry under textshadow covers offsets, blur and colour, which CSS keeps in a single
 * value.
 */
export const FontShadow = application('FontShadow', {
  field_names: {
    textshadow: { default: false },
    textshadow_horizontal: { default: 1 },
    textshadow_vertical: { default: 1 },
    textshadow_blur: { default: 1 },
    textshadow_color: { default: '#AAAAAA' },
  },
  transition_properties: { textshadow: 'text-shadow' },
});

/**
 * None of the three has a default.
 */
export const FontSpacing = application('FontSpacing', {
  field_names: { letter_spacing: {}, line_height: {}, word_spacing: {} },
  transition_properties: {
    letter_spacing: 'letter-spacing',
    line_height: 'line-height',
    word_spacing: 'word-spacing',
  },
});

export const PlaceholderColor = application('PlaceholderColor', {
  field_names: {
    placeholder_color: { default: '#9B9B9B' },
  },
});
