/*
 * Sets three floating groups among thirty lines of text: one in front, one behind and one with its
 * own scrolling speed. View and page share the elements, and both pass through see_through at the
 * end. The workflow that opens the Button view is given to the view alone.
 */
import { by_id, type Elements, on_tap, open_view, type Stored } from '../app/stored_forms.ts';
import { page, view } from './view.ts';

/**
 * The text is also the child's id, with _text added, so two groups with the same text would share
 * an id. Later properties win: margin_top 300 replaces the 20 in floating_slow.
 */
const floating = (text: string, bgcolor: string, properties: object): Elements[string] => ({
  type: 'FloatingGroup',
  properties: {
    container_layout: 'column',
    fit_width: true,
    fit_height: true,
    min_width_css: '0px',
    min_height_css: '0px',
    background_style: 'bgcolor',
    bgcolor,
    border_roundness: 12,
    margin_top: 20,
    margin_right: 20,
    margin_bottom: 20,
    margin_left: 20,
    padding_top: 12,
    padding_right: 16,
    padding_bottom: 12,
    padding_left: 16,
    ...properties,
  },
  elements: {
    [`${text}_text`]: { type: 'Text', properties: { text, fit_width: true, fit_height: true } },
  },
});

const lines = Object.fromEntries(
  Array.from({ length: 30 }, (_, at): [string, Elements[string]] => [
    `line_${at}`,
    { type: 'Text', properties: { text: `Line ${at + 1}`, font_size: 17, fit_height: true } },
  ]),
);

/**
 * Parallax shows only while something scrolls, so the lines must stay taller than the screen.
 */
const elements: Elements = {
  ...lines,
  floating_button: floating('Over the lines', '#E8B04A', {
    floating_reference: 'bottom',
    floating_reference_horizontal_resp: 'right',
    safe_area_behavior: 'outer',
  }),
  floating_behind: floating('Behind the lines', '#D9E5E3', {
    floating_reference_horizontal_resp: 'center',
    float_zindex: 'back',
  }),
  floating_slow: floating('At half the speed', '#EADFE7', {
    floating_reference_horizontal_resp: 'right',
    parallax: 0.5,
    margin_top: 300,
  }),
};

const floating_view = view('FloatingGroup', elements, {
  workflows: by_id(on_tap('floating_button', open_view('Button'))),
});

// A view of a colour would hide what floats behind it.
const see_through = <View extends Stored>(view: View) => ({
  ...view,
  properties: { ...(view.properties as object), backdrop_background_style: 'none' },
});

/**
 * see_through copies the view and its properties, so floating_view itself keeps its backdrop.
 */
export const FloatingGroup = see_through(floating_view);
export const FloatingGroup_page = see_through(page('FloatingGroup', elements));
