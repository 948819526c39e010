/*
 * Checks which errors an alert shows in full and which it replaces with a general apology,
 * depending on the app's version. The service refusal is passed through told_error and
 * from_json_client first, so the owner-only mark has to survive that trip.
 */
import { expect, test } from 'vitest';
import { response_to_data } from '@/external/response_to_data';
import { set_global_lib } from '@/lib';
import { from_json_client, UserError } from '@/u/shared/errors';
import { told_error } from '../../example/server/runtime/told_error.ts';
import { lib_of } from '../../test/lib';
import { alert_text } from './alert_text';

/** As a phone hears of it, whose server has made the call. */
function refusal(): unknown {
  const service = { get_error_message: () => 'Raw error: {"code":"E17"}' } as never;
  const reply = { statusCode: 402, body: '{"code":"E17"}' };
  try {
    return response_to_data(service, { request: {}, reply });
  } catch (error) {
    return from_json_client(told_error(error));
  }
}

// "live.2" counts as live too. A UserError is meant for the visitor, so its text shows even there.
test.each([
  ['live', refusal(), /^Sorry, something went wrong/],
  ['live.2', refusal(), /^Sorry, something went wrong/],
  ['test', refusal(), /^Raw error: .*E17/],
  ['live', new UserError(null, 'Your card was declined.'), 'Your card was declined.'],
])('an alert of the version "%s" tells of %s', (version, error, text) => {
  set_global_lib(lib_of({ app_version: () => version, get_text: () => '(no translation)' }));
  expect(alert_text(error)).toMatch(text);
});
