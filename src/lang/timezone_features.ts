/*
 * Decides from the app's version, settings and features which time zone behaviours are on; an
 * unset version counts as 0.
 */
import { or_throw } from '@/lib';

const app = () => or_throw().app();

const runtime_version = (): number => app().get_public_setting('kestro_version') ?? 0;

/** Whether pages use the second pair of their properties of time zones. */
export function has_adv_timezone_overridden(): boolean {
  return app().get_public_setting('adv_timezone_overridden');
}

export function has_input_timezone_controls_on(): boolean {
  if (app().has_advanced_feature_enabled('timezone_controls_date_time_inputs')) return true;
  const version = runtime_version();
  // Versions from 20 up to 22 have the controls by default, and older ones need the feature. From
  // 22 on, the advanced feature tested above decides alone.
  return version < 22 && (version >= 20 || app().has_feature_enabled('tz_info_in_date_input'));
}

export function has_rounding_operator_timezone_controls_on(): boolean {
  return runtime_version() >= 22 || app().has_feature_enabled('timezone_improvements');
}
