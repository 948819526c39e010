import type { GenericElement } from '@/lang/elements/GenericElement';
import * as ktypes from '@/lang/ktypes';

/** The id of the data type whose fields an input can write to by itself: that of what surrounds it shows. */
export function get_element_autobind_type(element: GenericElement): string | null {
  const parent = element.parent();
  const type_of = (container: GenericElement | null | undefined): string | null =>
    container?.get_static_property('group_type') ?? null;
  const id =
    parent?.type() === 'TableCell'
      ? type_of(parent.parent()?.parent())
      : (type_of(parent) ?? element.root()?.get_static_property('page_item_type') ?? null);
  return id && ktypes.get(id).custom_type()?.exists() ? id : null;
}

/** Whether the input stands in a table's row that shows no thing of its own. */
export function is_in_single_row(element: GenericElement): boolean {
  const parent = element.parent();
  return (
    parent?.type() === 'TableCell' &&
    parent.parent()?.get_static_property('cross_axis_repeat') === false
  );
}
