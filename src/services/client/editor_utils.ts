import type { FieldNames } from '@/lang/contracts/fields';

/** Of the editor's button that asks for a service's key. */
export const enter_your_api_key_button_field_names: FieldNames = { key_info: { no_states: true } };
