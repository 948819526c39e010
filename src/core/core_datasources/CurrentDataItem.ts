import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import type { DataSource } from '@/lang/expressions/DataSource';
import { event_of, is_error_event } from './utilities/event_parameters';
import { from_context } from './utilities/from_context';

/** The changed thing, in a workflow that a change of the app's data starts on its server. */
export const CurrentDataItem: DatasourcePlugin = {
  ...from_context('current_data_item'),
  get_ktype: (_get_property, node) => trigger_type(node),
  get_unique_string: () => null,
};

export function trigger_type(node: DataSource): string {
  const event = event_of(node);
  if (event && is_error_event(event)) return 'sys.error';
  return event?.get_static_property('data_trigger_type') ?? 'null';
}
