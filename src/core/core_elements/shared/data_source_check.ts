import type { GenericElement } from '@/lang/elements/GenericElement';
import type { MessageNode } from '@/lang/expressions/MessageNode';

/** For the editor: what a group or a list shows can't be read from itself. */
export function _check_for_errors_datasource_set_to_self(
  element: GenericElement,
  /** By which others read what it shows. */
  operator: 'get_group_data' | 'get_list_data',
  report: (message: string) => void,
): void {
  const source = element.property('data_source');
  const reads_itself = [source, ...source.find_expressions()].some((node) => {
    const names_itself =
      node.type() === 'ThisElement' ||
      (node.type() === 'GetElement' && node.element_id() === element.id());
    return names_itself && (node as MessageNode).next().json.text('name') === operator;
  });
  if (reads_itself) report(`${element.get_name()}: the data source can't be the element itself`);
}
