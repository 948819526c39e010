import type { CallParameter } from '@/apiconnectorbase/parameters';
import { EditorType } from '@/constants/editor_types';
import { editor_lib } from '@/editor/host';
import type { EditorField, FieldNames } from '@/lang/contracts/fields';

/** Of the editor's button that asks for a service's key. */
export const enter_your_api_key_button_field_names: FieldNames = { key_info: { no_states: true } };

interface KeyedService {
  name: string;
  has_keys(): boolean;
}

/** Leads the author to where he enters what the service knows his app by. */
export function add_key_button(fields: EditorField[], service: KeyedService): EditorField[] {
  if (!service.has_keys()) return fields;
  const button: EditorField = {
    name: 'key_info',
    editor: EditorType.Button,
    button_caption: 'Enter your API key',
    optional: true,
    pretty: { no_caption: true },
    click_cb: () => editor_lib().show_plugin_keys(service.name),
  };
  return [...fields, button];
}

/** A row for each parameter of a call. */
export const add_fields_from_parameters = (
  fields: EditorField[],
  parameters: Readonly<Record<string, CallParameter>>,
): EditorField[] => [
  ...fields,
  ...Object.entries(parameters).map(([name, { display, doc, ...parameter }]) => ({
    name,
    caption: display,
    ...parameter,
    ...(doc && { documentation: doc }),
  })),
];
