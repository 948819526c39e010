import { ViewType } from '@/constants/mobile_views';
import type { GenericElement } from '@/lang/elements/GenericElement';

const list_types: string[] = [ViewType.VERTICAL_LIST, ViewType.SECTION_LIST];

/** Whether a view or a sheet holds a list alone, which then fills it. */
export const holds_one_list = (element: GenericElement): boolean =>
  list_types.includes(element.get_static_property('view_type'));
