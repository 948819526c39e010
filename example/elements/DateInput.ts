/*
 * Collects date and time inputs that share one look, for a view and for a page. The two exports
 * keep separate maps, so a sample that should change in both has to be edited twice.
 */
import { page, view } from './view.ts';

const look = {
  single_height: true,
  min_height_css: '48px',
  padding_left: 12,
  padding_right: 12,
  picker_style: 'label_and_icon',
  icon: 'phosphor calendar-blank',
  icon_placement: 'right',
  icon_size: 20,
  icon_color: '#6A2C55',
  accent_color: '#6A2C55',
};

/**
 * Months count from 0 in Date.UTC, so 0 is January. Noon keeps the calendar day the same from
 * twelve hours behind UTC to eleven ahead. The content, day 15, lies between the limits, days 10
 * and 20. The clock icon replaces the calendar because it follows the spread.
 */
export const DateInput = view('DateInput', {
  date_plain: { type: 'DateInput', properties: { ...look, placeholder: 'Select date' } },
  date_long: {
    type: 'DateInput',
    properties: {
      ...look,
      date_format: 'us_long',
      content: Date.UTC(2026, 0, 15, 12),
      min_date: Date.UTC(2026, 0, 10, 12),
      max_date: Date.UTC(2026, 0, 20, 12),
    },
  },
  date_time: {
    type: 'DateInput',
    properties: {
      ...look,
      input_type: 'time',
      icon: 'phosphor clock',
      clock_type: 'twentyfour',
      placeholder: 'Select time',
    },
  },
  date_disabled: {
    type: 'DateInput',
    properties: { ...look, placeholder: 'Not for you', disabled: true },
  },
});

/**
 * max_hour takes a fraction: 17.5 is half past five.
 */
export const DateInput_page = page('DateInput', {
  date_plain: { type: 'DateInput', properties: look },
  date_long: {
    type: 'DateInput',
    properties: { ...look, date_format: 'us_long', content: Date.UTC(2026, 0, 15, 12) },
  },
  date_hour: {
    type: 'DateInput',
    properties: { ...look, input_type: 'date_time', min_hour: 9, max_hour: 17.5 },
  },
  date_years: {
    type: 'DateInput',
    properties: { ...look, show_month_year_picker: true, start_monday: true },
  },
  date_disabled: { type: 'DateInput', properties: { ...look, disabled: true } },
});
