import type { FieldRecord } from '@/lang/contracts/fields';
import type { AuthorValue } from '@/lang/contracts/values';
import { has_adv_timezone_overridden } from '@/lang/timezone_features';
import { or_throw } from '@/lib';
import { require_date_library } from '@/u/shared/dates';

/** The fields by which an author chooses a time zone; the second three where the app overrides it. */
export const custom_tz_field_names: Record<string, FieldRecord> = {
  tz_type: { default: 'browser', no_states: true },
  tz_static: {},
  tz_dynamic: {},
  tz_type_overridden: { default: 'browser', no_states: true },
  tz_static_overridden: {},
  tz_dynamic_overridden: {},
};

type Reader = (field: string) => AuthorValue;

interface ZoneChoice {
  /** Reads a field as it is stored. */
  static_eval: Reader;
  /** Evaluates a field. */
  dynamic_eval?: Reader;
  /** For a dynamic zone that is none: the device's zone unless given. */
  invalid_tz_fallback?: string | null;
  not_overridden?: boolean;
}

export function get_custom_tz(choice: ZoneChoice): string | null {
  const { static_eval, dynamic_eval = static_eval, not_overridden = false } = choice;
  const device = or_throw().current_timezone();
  const suffix = !not_overridden && has_adv_timezone_overridden() ? '_overridden' : '';
  const type = static_eval(`tz_type${suffix}`);
  if (type === 'static') return dynamic_eval(`tz_static${suffix}`);
  if (type !== 'dynamic') return device;
  const zone = dynamic_eval(`tz_dynamic${suffix}`);
  if (is_zone(zone)) return zone;
  return choice.invalid_tz_fallback === undefined ? device : choice.invalid_tz_fallback;
}

export const is_zone = (name: unknown): name is string =>
  typeof name === 'string' && !!require_date_library().tz.zone(name);

export const get_tz_display = (zone: string | null | undefined) =>
  zone ? ` (${zone.replaceAll('_', ' ')})` : '';
