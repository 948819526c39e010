/*
 * Runs one backend workflow at its time and tells how it ended, what it answered and when it is
 * due again. It first decides whether privacy rules count, then makes the run and settles its time
 * zone from the workflow itself. That has to happen before the steps run, and the same zone serves
 * for the next time of a recurrence.
 */
import type { Root } from '@/lang/elements/Root';
import { get_basic_datasources } from '@/lang/evaluation/page_state';
import type { APIEventObject } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { owner_error } from '@/logger';
import { make_run, within } from './app.ts';
import type { Answer, Call, Host, PlannedOutcome, Recurrence } from './host.ts';
import { next_time, zone_of } from './recurrence.ts';
import { run_backend } from './run.ts';

/** From this runtime version on, whoever has an administrator's token sees all. */
const VERSION_ADMINISTRATORS = 30;

/** Runs a backend workflow whose time has come. */
export async function run_planned(
  call: Call,
  host: Host,
  recurs?: Recurrence,
): Promise<PlannedOutcome> {
  const { app, kestro_version } = or_throw();
  const event = app().event(call.item_id) as APIEventObject | null;
  const ignores_rules =
    // Whoever changes a thing need not see all that the app makes of it.
    event?.type() === 'DatabaseTriggerEvent' ||
    event?.get_static_property('ignore_privacy_rules') === true ||
    (!!call.by_administrator && kestro_version() >= VERSION_ADMINISTRATORS);
  const run = make_run(host, call.timezone_string, call, ignores_rules);
  // The workflow may be gone since it was planned. The run is made before this check so that the
  // owner's error is logged within it, and a null again ends a recurrence as well.
  if (!event?.exists() || !event.is_api_event()) {
    const display = `The app has no backend workflow ${call.item_id} any more, for which it was time`;
    within(run, () => owner_error('missing backend workflow', { display }));
    return { outcome: 'event_failed', again: null };
  }
  run.timezone = within(run, () =>
    zone_of(event, { datasources: get_basic_datasources(event.root() as Root) }),
  );
  const { outcome, error, step_results = {} } = await run_backend(event, call, run);
  // Steps without a result give undefined here, and the last answer that isn't empty counts.
  const answers = event
    .return_data_actions()
    .map((action) => step_results[action.id() as string]?.return_value);
  return {
    outcome,
    error,
    answer: answers.findLast((answer) => answer) as Answer | undefined,
    again: recurs ? next_time(recurs, run.timezone, Date.now()) : null,
  };
}
