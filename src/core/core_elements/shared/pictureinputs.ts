import type { ElementInstance } from '@/core/element_instance';
import type { MessageSpec } from '@/lang/contracts/message';

export const state_message = (
  description: string,
  ret_ktype: string,
  state: string,
): MessageSpec => ({
  description,
  ret_ktype,
  is_client_state: true,
  fn: (instance?: ElementInstance) => instance?.state(state),
});

/** Of all inputs that upload. */
export const file_inputs_additional_messages = (): Record<string, MessageSpec> => ({
  get_loading_status: state_message(' is loading', 'boolean', 'loading'),
  get_file_size: state_message("'s file size", 'number', 'file_size'),
});
