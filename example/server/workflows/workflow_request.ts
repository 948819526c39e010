import {
  anything,
  list,
  number,
  optional,
  record,
  type Shape,
  table,
  text,
  truth,
  whole,
} from '../body.ts';
import { bad_request } from '../refusal.ts';

/** Keys of the store begin with it, and a space ends it there. */
const call_id: Shape<string> = (value, place) => {
  if (typeof value === 'string' && /^\S+$/.test(value)) return value;
  throw bad_request(`${place} has to be an id`);
};

/** Ids are made of such numbers. */
const part_of_id = whole(1e18);

const client_state = record({
  values: table(anything),
  element_state: table(table(table(anything))),
  other_data: table(anything),
});

const call = record({
  item_id: text,
  run_id: text,
  server_call_id: call_id,
  element_id: optional(text),
  page_id: optional(text),
  client_state,
  uid_generator: record({
    timestamp: part_of_id,
    seed: part_of_id,
    iterations: optional(part_of_id),
  }),
  random_seed: number,
  current_date_time: number,
  current_wf_params: table(anything),
  additional_parameters: optional(table(anything)),
  resume_token: optional(text),
});

/** Until its turn comes a call is kept as text: read, it may take twenty times the room. */
const call_as_text: Shape<string> = (value, place) => JSON.stringify(call(value, place));

export const read_call = (text: string): ReturnType<typeof call> => JSON.parse(text);

/** What the server takes of a phone's request to start workflows. */
export const workflow_request = record({
  calls: list(call_as_text),
  wait_for: list(record({ server_call_id: text, action_id: text })),
  timezone_string: text,
  user_id: optional(text),
  app_last_change: optional(text),
  push_notification_token: optional(record({ token: text, type: text })),
  mobile_password_reset_token: optional(text),
  should_stream: optional(truth),
});
