import type { MessageSpec } from '@/lang/contracts/message';

/** An operator that reads what only the phone knows of an element. */
export const state_message = (
  description: string,
  ret_ktype: MessageSpec['ret_ktype'],
  fn: MessageSpec['fn'],
): MessageSpec => ({ description, section: 'States', ret_ktype, is_client_state: true, fn });
