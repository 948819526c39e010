/*
 * Gives the cells of lists their component and an empty `div` as markup.
 */
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import component from '../components/GroupItemComponent';

/** The cells of lists. */
export const group_item: Partial<ElementDefinition> = {
  solid_component: component,
  get_html: () => '<div></div>',
};
