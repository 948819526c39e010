/*
 * Asks the server for a QR code image, whose content is kept out of the logs.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { take_server_outcome } from '../utilities/server_work';

export const Generate2FAQRCode: ActionDefinition = {
  field_names: { password: {} },
  server_method: 'generate_2fa_qr_code',
  do_not_log_result: true,
  return_ktype: () => 'image',
  run: take_server_outcome,
};
