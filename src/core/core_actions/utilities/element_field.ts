import { EditorType } from '@/constants/editor_types';
import { editor_lib } from '@/editor/host';
import { appquery } from '@/lang/appquery';
import type { EditorField, FieldsMetadata } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { is_element_visible } from '@/lang/evaluation/element_ancestors';
import type { Action } from '@/lang/workflow/Action';
import { own } from '@/u/shared/k_object';
import core_actions_consts from './core_actions_consts';

/* How the editor's panels offer the element that an action is for. */

export function get_element_id_field(
  action: Action,
  _unused?: unknown,
  filter?: (element_id: string) => boolean,
): EditorField {
  const { sets } = editor_lib();
  const types = own(core_actions_consts.action_element_mapping, action.type());
  const limit = types?.[0]?.startsWith('All elements') ? undefined : types;
  const elements = new (sets.get_set('PageElementsByType'))(action, limit);
  return {
    name: 'element_id',
    caption: 'Element',
    editor: EditorType.Dropdown,
    set: filter ? new (sets.get_set('Filtered'))(elements, filter) : elements,
  };
}

export const get_element_id_field_metadata = (action: Action): FieldsMetadata => ({
  element_id: {
    caption: 'Element',
    ktype_id: 'text',
    validate(element_id) {
      const element = typeof element_id === 'string' ? appquery.element(element_id) : null;
      const viewer = action.context_element() as GenericElement | null;
      return !!element?.exists() && is_element_visible(element, viewer);
    },
  },
});
