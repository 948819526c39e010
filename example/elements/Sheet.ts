/*
 * Shows two sheets that buttons open: one written straight into the view, and one kept as a
 * reusable definition that the view places by its id. Both take their column layout and padding
 * from the same object. Each is shown by the key of its element in the view, also where a
 * definition lies behind it.
 */
import { by_id, type Elements, in_order, on_tap } from '../app/stored_forms.ts';
import { view } from './view.ts';

const button = (text: string) => ({
  type: 'Button',
  properties: { text, single_height: true, min_height_css: '48px' },
});

const inside = {
  container_layout: 'column',
  use_gap: true,
  row_gap: 12,
  padding_top: 8,
  padding_right: 20,
  padding_bottom: 20,
  padding_left: 20,
};

/**
 * This local helper makes a whole Text element; it is not the text function that other examples
 * import to join values.
 */
const text = (content: string) => ({ type: 'Text', properties: { text: content, font_size: 17 } });

/**
 * custom_id must equal the id of sheet_definition. The close button sits inside the fitting sheet,
 * yet its workflow belongs to the view.
 */
const sheets: Elements = {
  fitting_sheet: {
    type: 'Sheet',
    properties: { ...inside, default_snap_layout: 'fit_content' },
    elements: { fitting_text: text('As high as its content'), close: button('Close') },
  },
  high_sheet: { type: 'CustomElement', properties: { custom_id: 'sheet_definition' } },
};

/** Only whole pages and reusable elements have something that floats. */
export const sheet_definition = {
  id: 'sheet_definition',
  name: 'High sheet',
  type: 'CustomDefinition',
  properties: {
    custom_element_platform: 'mobile',
    element_type: 'Sheet',
    element_version: 5,
    responsive_version: 1,
    ...inside,
    margin_top: 40,
    backdrop_color: 'rgba(106,44,85,0.4)',
    snap_points: { 0: { snap_id: 'large', snap_layout: 'large' } },
  },
  elements: in_order({
    high_text: text('Drag me up'),
    sheet_floating: {
      type: 'FloatingGroup',
      properties: {
        container_layout: 'column',
        floating_reference: 'bottom',
        floating_reference_horizontal_resp: 'right',
        safe_area_behavior: 'outer',
        fit_width: true,
        fit_height: true,
        min_width_css: '0px',
        min_height_css: '0px',
        margin_right: 20,
        margin_bottom: 20,
      },
      elements: { floating_text: text('Always in sight') },
    },
  }),
};

/**
 * ShowElement names high_sheet, the placement, and not sheet_definition. The keys of the buttons
 * and sheets appear again as strings in the workflows, so rename them together.
 */
export const Sheet = view(
  'Sheet',
  {
    open_fitting: button('As high as its content'),
    open_high: button('With two heights'),
    ...sheets,
  },
  {
    workflows: by_id(
      on_tap('open_fitting', ['ShowElement', { element_id: 'fitting_sheet' }]),
      on_tap('open_high', ['ShowElement', { element_id: 'high_sheet' }]),
      on_tap('close', ['HideElement', { element_id: 'fitting_sheet' }]),
    ),
  },
);
