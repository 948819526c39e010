/*
 * Gathers text inputs in many formats, built by one factory that gives each the same red border
 * when invalid. The view also has a text that repeats what is typed in the first input. The page
 * keeps its own list, with formats that the view lacks, such as currency and phone.
 */
import { text, value } from '../app/stored_forms.ts';
import { page, view } from './view.ts';

const size = { single_height: true, min_height_css: '48px', padding_left: 12, padding_right: 12 };
const read = (element_id: string) => value('GetElement', { element_id }, 'get_data');
/**
 * ThisElement stands for whichever input carries the state, which is why one shared
 * red_when_invalid object can serve all of them.
 */
const is_invalid = value('ThisElement', {}, 'isnt_valid');

const red_when_invalid = {
  0: {
    name: 'invalid',
    condition: is_invalid,
    properties: { border_color: '#A8201A', border_width: 2 },
  },
};

/**
 * `more` can replace any property, even the placeholder, but not the states, which lie outside
 * properties.
 */
const input = (placeholder: string, content_format = 'text', more = {}) => ({
  type: 'Input',
  properties: { ...size, placeholder, content_format, ...more },
  states: red_when_invalid,
});

/**
 * input_echo reads input_text by its key, so rename both together; typing 'Emma' gives 'Hello
 * Emma!'. The start value of input_start is a number, 1234.5, and not a formatted string.
 */
export const Input = view('Input', {
  input_text: input('Name', 'text', { limit_number_of_characters: true, character_limit: 12 }),
  input_echo: {
    type: 'Text',
    properties: { fit_height: true, text: text('Hello ', read('input_text'), '!') },
  },
  input_email: input('E-mail', 'email', { mandatory: true }),
  input_password: input('Password', 'password'),
  input_integer: input('Whole number', 'int_number'),
  input_percentage: input('Percentage', 'percentage', {
    have_a_numerical_range: true,
    min_range_value: 0,
    max_range_value: 1,
  }),
  input_date: input('MM/DD/YYYY', 'date'),
  input_start: input('Nothing', 'float_number', { content: 1234.5 }),
  input_disabled: input('Closed', 'text', { disabled: true, content: 'Nobody changes this' }),
});

/** Pages show each value in its format while it is typed. */
export const Input_page = page('Input', {
  input_text: input('Name', 'text', { limit_number_of_characters: true, character_limit: 12 }),
  input_email: input('E-mail', 'email', { mandatory: true }),
  input_password: input('Password', 'password'),
  input_integer: input('Whole number', 'int_number', { show_thousands: true }),
  input_currency: input('Price', 'currency', { content: 12.5, always_show_decimals: true }),
  input_percentage: input('Percentage', 'percentage'),
  input_phone: input('Phone', 'us_phone'),
  input_date: input('Day', 'date'),
  input_disabled: input('Closed', 'text', { disabled: true, content: 'Nobody changes this' }),
});
