import { get_custom_tz, is_zone } from '@/core/timezone_fields';
import type { EvalContext } from '@/lang/contracts/context';
import { eval_property } from '@/lang/evaluation/node_eval';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { require_date_library } from '@/u/shared/dates';
import { ensure_kestro_error } from '@/u/shared/errors';
import type { Recurrence } from './host.ts';

const units = new Map([
  ['daily', 'days'],
  ['weekly', 'weeks'],
  ['monthly', 'months'],
  ['yearly', 'years'],
] as const);
export const frequencies: readonly string[] = [...units.keys()];

/**
 * The first time behind that moment. It is always counted from the start: a month without a 31st, or a
 * night without that hour, moves none of the later times.
 */
export function next_time({ start, frequency }: Recurrence, zone: string, after: number): number {
  const date_library = require_date_library();
  const unit = units.get(frequency as 'daily');
  const first = date_library.tz(start, zone);
  const passed = date_library.tz(after, zone).diff(first, unit);
  for (let count = Math.max(0, passed - 1); ; count++) {
    const time = first.clone().add(count, unit).valueOf();
    if (time > after) return time;
  }
}

/** In which the event's workflow runs: the one that its author has chosen, else the user's. */
export const zone_of = (event: GenericEvent, context: EvalContext): string =>
  [chosen_zone(event, context), or_throw().current_timezone()].find(is_zone) ?? 'UTC';

function chosen_zone(event: GenericEvent, context: EvalContext): string | null {
  try {
    return get_custom_tz({
      static_eval: (field) => event.get_static_property(field),
      dynamic_eval: (field) => eval_property(event, field, context),
    });
  } catch (thrown) {
    log(ensure_kestro_error(thrown).extend({ item_id: event.id() }));
    return null;
  }
}
