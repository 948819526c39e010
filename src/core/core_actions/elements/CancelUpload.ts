/*
 * Sends 'cancel_upload' to the element named by element_id, with no value.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { send_to_target } from '../utilities/send_to_target';

export const CancelUpload: ActionDefinition = {
  field_names: { element_id: {} },
  run: send_to_target('cancel_upload'),
};
