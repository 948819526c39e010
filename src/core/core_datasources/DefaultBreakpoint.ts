import type { DatasourcePlugin } from '@/lang/contracts/datasource';

/** The width that the page or view was designed for. */
export const DefaultBreakpoint: DatasourcePlugin = {
  field_names: {},
  get_ktype: () => 'number',
  get_runmode_ktype: () => 'number',
  evaluate: (_properties, { element }) =>
    element?.element.root()?.get_static_property('default_width'),
  get_unique_string: () => null,
};
