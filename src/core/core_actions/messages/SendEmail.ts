/*
 * Declares the fields of an email and names send_email as the server's method; the run step is the
 * shared take_server_outcome, as for push notifications.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { take_server_outcome } from '../utilities/server_work';

export const SendEmail: ActionDefinition = {
  field_names: {
    to: {},
    different_reply_to: {},
    replyTo: {},
    sender_name: {},
    cc: {},
    bcc: {},
    subject: {},
    body: {},
    ignore_template: {},
    unsubscribe_group_id: {},
    list_of_attachments: {},
  },
  server_method: 'send_email',
  check_use_visible: true,
  data_to_refresh: null,
  run: take_server_outcome,
};
