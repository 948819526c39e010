import { Lib } from '@/lib';
import { is_production } from '@/shared/environment_utilities';
import { is_e2e_test_appname } from '@/shared/test_app_names';
import { running_test } from '@/u/shared/run_environment';

/**
 * A switch for diagnostics that are too costly or too noisy to run for everybody: code that would
 * log or keep extra data asks it first.
 */
export class Investigation {
  readonly active: () => boolean;

  constructor(active: () => boolean) {
    this.active = active;
  }
}

/** A fresh draw at each call. */
export function sample_events(rate: number): boolean {
  return Math.random() < rate;
}

/** One draw for the whole run. */
export function sample_sessions(rate: number): Investigation {
  const is_active = sample_events(rate);
  return new Investigation(() => is_active);
}

/** Apps that the platform's engineers look into at the moment. */
const logged_apps: ReadonlySet<string> = new Set();

export function special_logging_apps_only(): boolean {
  if (running_test()) return true;
  const appname = Lib()?.appname?.();
  return !!appname && (is_e2e_test_appname(appname) || logged_apps.has(appname));
}

const in_production = (rate: number) =>
  new Investigation(() => !is_production() || sample_events(rate));

export const frozen_state_discrepancies = in_production(0.1);
export const frozen_state_debugging = new Investigation(special_logging_apps_only);
export const workflow_execution = new Investigation(special_logging_apps_only);
export const action_update_thing = new Investigation(special_logging_apps_only);
export const fetch_bigger_chunks = sample_sessions(0.01);
export const is_touch = in_production(0.01);
export { is_touch as is_mobile };
