/*
 * Builds messages that read an uploader's state, and the record that describes its uploads. That
 * record starts as either public or attached to an owner, then gets the storage's name and, for an
 * installed plugin, the values of the fields which the plugin declares.
 */
import type { ElementInstance } from '@/core/element_instance';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is_installed } from '@/services/shared/is_installed';
import { get_hardcoded_plugin } from '@/services/shared/plugin_registry';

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

/** Who may see an uploader's files, and which storage takes them. */
export function process_upload_security(instance: ElementInstance): Record<string, AuthorValue> {
  // Nothing but a literal `true` makes the files private: an unset property leaves them public.
  const is_private = instance.get_static_property('private') === true;
  const service = instance.get_static_property('service') || 'kestro';
  // Without an owner the key `attach_to` is still there, with the value undefined.
  const security: Record<string, AuthorValue> = is_private
    ? { attach_to: evaluate_property(instance, 'attach_to')?._id() }
    : { public: true };
  security.service = service;
  // A plugin that isn't installed keeps its name in the record, but its fields are not evaluated.
  if (service !== 'kestro' && is_installed(service)) {
    for (const { name } of get_hardcoded_plugin(service)?.file_upload?.fields ?? []) {
      security[name] = evaluate_property(instance, name);
    }
  }
  return security;
}
