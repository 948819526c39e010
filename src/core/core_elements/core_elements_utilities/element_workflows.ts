import type { FieldRecord } from '@/lang/contracts/fields';

/** Of every type whose elements start workflows when they are pressed. */
export const start_workflow_field_names: Record<string, FieldRecord> = {
  start_workflow: { no_states: true },
  button_disabled: {},
};
