export type SpanType = 'Drawing' | 'Network';

/** What is measured from the start of a page until it can be used. */
export const EPOCHS = {
  load_runmode: { name: 'Epoch: Runmode page fully loaded', start_at_page_load: true },
  load_editor: { name: 'Epoch: Editor page fully loaded', start_at_page_load: true },
  load_torlet: { name: 'Epoch: Editor Torlet page fully loaded', start_at_page_load: true },
} as const;

const span = (name: string, type: SpanType, flags: { start_at_page_load?: true; sync?: true }) => ({
  name: `Client: ${name}`,
  type,
  start_at_page_load: false,
  sync: false,
  ...flags,
});

/** What the time of an epoch is spent on. */
export const SPANS = {
  render: span('render complete', 'Drawing', { start_at_page_load: true }),
  data_retrieval: span('data retrieval', 'Network', {}),
  autorun_scheduled: span('Autorun run_scheduled', 'Drawing', {}),
  page_draw: span('page.draw()', 'Drawing', { sync: true }),
  rg_display_data_in_cells: span('RepeatingGroup display_data_in_cells', 'Drawing', { sync: true }),
  rg_add_cells: span('RepeatingGroup add_cells', 'Drawing', { sync: true }),
};
