import type { Root } from '@/lang/elements/Root';
import { get_basic_datasources } from '@/lang/evaluation/page_state';
import { or_throw } from '@/lib';
import { owner_error } from '@/logger';
import { make_run, within } from './app.ts';
import type { Call, Host, Recurrence } from './host.ts';
import { next_time, zone_of } from './recurrence.ts';
import { run_backend } from './run.ts';

/** Runs a backend workflow whose time has come, and gives when it does so again. */
export async function run_planned(
  call: Call,
  host: Host,
  recurs?: Recurrence,
): Promise<number | null> {
  const event = or_throw().app().event(call.item_id);
  // Whoever changes a thing need not see all that the app makes of it.
  const ignores_rules =
    event?.type() === 'DatabaseTriggerEvent' ||
    event?.get_static_property('ignore_privacy_rules') === true;
  const run = make_run(host, call.timezone_string, call, ignores_rules);
  if (!event?.exists() || !event.is_api_event()) {
    const display = `The app has no backend workflow ${call.item_id} any more, for which it was time`;
    within(run, () => owner_error('missing backend workflow', { display }));
    return null;
  }
  run.time_zone = within(run, () =>
    zone_of(event, { datasources: get_basic_datasources(event.root() as Root) }),
  );
  await run_backend(event, call, run);
  return recurs ? next_time(recurs, run.time_zone, Date.now()) : null;
}
