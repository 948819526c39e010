import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { element_metadata, element_rows } from './element_rows';

/** Of a type's definition. One that begins with that of another type has rows of its own. */
export const panel: Pick<ElementDefinition, 'fields' | 'get_field_metadata'> &
  ThisType<ElementDefinition> = {
  fields(node, flag) {
    return element_rows(this, node, flag);
  },
  get_field_metadata(node) {
    return element_metadata(this, node);
  },
};
