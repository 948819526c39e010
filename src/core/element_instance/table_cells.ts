import type { ElementInstance } from '.';

/*
 * The cells of a table lie in its rows, and are hidden with their columns too: a cell names the
 * element of its column.
 */

const column_id = (cell: ElementInstance) => cell.get_static_property('cell_main_axis_id');

export function column_is_visible(instance: ElementInstance): boolean {
  if (instance.element.type() !== 'TableCell') return true;
  const column = instance.find_instance_by_id_no_retry(column_id(instance));
  return !column || (!!column._is_visible && !column._setting_visible);
}

export function update_column(instance: ElementInstance): void {
  if (instance.element.type() !== 'TableMainAxis') return;
  const id = instance.element_id();
  const cells = (instance.parent()?.current_children ?? [])
    .filter(({ element }) => element.type() === 'TableCrossAxis')
    .flatMap((row) => row.current_children)
    .flatMap((part) => (part.element.type() === 'TableCell' ? part : part.current_children));
  for (const cell of cells) if (column_id(cell) === id) cell._update_visible();
}
