import { application } from './PropertyApplication';

/** Nothing inside can be selected. */
export const NoSelect = application('NoSelect', { field_names: {} });

export const ToolTip = application('ToolTip', {
  no_solid_support: true,
  field_names: { tooltip: { prop_not_in_style: true } },
});

/** The id that the element's node has on a web page. */
export const UniqueID = application('UniqueID', {
  field_names: { unique_id: { no_states: true, prop_not_in_style: true } },
});
