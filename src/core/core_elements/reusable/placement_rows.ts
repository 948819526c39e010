import { CUSTOM_PROP_IDENTIFIER } from '@/constants/groups';
import { container_fields } from '@/core/shared_fields';
import { container_fields as container_metadata } from '@/core/shared_fields_metadata';
import type { EditorField, FieldsMetadata } from '@/lang/contracts/fields';
import type { CustomDefinition } from '@/lang/elements/CustomDefinition';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { parameterToField } from '../shared/custom_parameter_rows';
import { declared_parameters, ktype_id_of } from '../shared/custom_parameters';

/* What the editor's panel offers for an element that shows a reusable one: what that is handed. */

export const placement_rows = (
  definition: CustomDefinition,
  element: GenericElement,
): EditorField[] => [
  // Its type of content is that of the definition, and is chosen there. Here it only checks the data.
  ...container_fields(element).map((row) =>
    row.name === 'group_type' ? { ...row, condition: () => false } : row,
  ),
  ...declared_parameters(definition).map((parameter) => {
    const field = parameterToField(parameter);
    return {
      ...field,
      name: CUSTOM_PROP_IDENTIFIER + field.name,
      pretty: { section: 'GroupType' },
    };
  }),
];

export const placement_metadata = (
  definition: CustomDefinition,
  element: GenericElement,
): FieldsMetadata => {
  const { data_source } = container_metadata(element);
  const parameters = declared_parameters(definition).map((parameter): FieldsMetadata => {
    const { name, caption = '', optional } = parameterToField(parameter);
    const ktype_id = ktype_id_of(parameter);
    return { [CUSTOM_PROP_IDENTIFIER + name]: { caption, ktype_id, optional } };
  });
  return Object.assign({}, data_source && { data_source }, ...parameters);
};
