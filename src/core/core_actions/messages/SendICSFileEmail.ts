import type { ActionDefinition } from '@/lang/contracts/action';

/** Sends an appointment. The workflow doesn't wait for it. */
export const SendICSFileEmail: ActionDefinition = {
  field_names: {
    to: {},
    sender_name: {},
    start: {},
    end: {},
    specify_length: {},
    event_length: {},
    summary: {},
    event_description: {},
    location: {},
    change_body: {},
    SEQUENCE: {},
    UID: {},
    METHOD: {},
    ORGANIZER: {},
    STATUS: {},
    body: { default: 'Open the attached ICS to put the appointment in your calendar.' },
    ignore_template: {},
  },
  server_method: 'send_ical_by_email',
  check_use_visible: true,
  data_to_refresh: null,
};
