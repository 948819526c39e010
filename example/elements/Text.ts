/*
 * Shows what a text can do, in four examples: a named style, a value mixed into the words,
 * formatting codes, and a box that centres its text. One tree serves both the phone's view and the
 * web page, so a change to it shows in both.
 */
import { type Elements, text, value } from '../app/stored_forms.ts';
import { page, view } from './view.ts';

/**
 * For texts as high as their words; `text_boxed` leaves it out, having a single height of 80px to
 * centre its text in.
 */
const fits = { fit_height: true };

const elements: Elements = {
  text_plain: {
    type: 'Text',
    style: 'Text_view_',
    properties: { ...fits, text: 'A title in the app’s own style' },
  },
  text_dynamic: {
    type: 'Text',
    properties: {
      ...fits,
      text: text('It is now ', value('PageData', { name: 'Current Date/Time' })),
      line_height: 1.5,
    },
  },
  text_formatted: {
    type: 'Text',
    properties: {
      ...fits,
      font_size: 16,
      line_height: 1.4,
      text: [
        'Words can be [b]bold[/b], [i]slanted[/i], [u]underlined[/u], [s]struck[/s],',
        ' [color=#6A2C55]coloured[/color], [size=5]large[/size], [sup]high[/sup] or [sub]low[/sub],',
        ' and lead [url=https://example.com]somewhere[/url]. Notes stay as they are [1].',
        '[hr][center]In the middle[/center]',
        '[ol][li]A list[/li][li]of two items, the [b]second[/b] of which has more than one line[/li][/ol]',
        '\n[right]The end[/right]',
      ].join(''),
    },
  },
  text_boxed: {
    type: 'Text',
    properties: {
      text: 'A text in a box, in its middle',
      single_height: true,
      min_height_css: '80px',
      vertical_centering: true,
      font_alignment: 'center',
      font_weight: '700',
      background_style: 'bgcolor',
      bgcolor: '#F6E9F0',
      border_roundness: 16,
    },
  },
};

export const Text = view('Text', elements);
/**
 * `page` copies the tree under new ids, `text_plain` as `page_text_plain`, so both can stand in
 * one app without sharing ids.
 */
export const Text_page = page('Text', elements);
