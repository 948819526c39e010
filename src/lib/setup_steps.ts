import * as client_logger from '@/client/client_logger';
import { shared_modules } from '@/client/register_shared_modules';
import * as workflow_checks from '@/client/workflow/element_checks';
import { register_stream_client } from '@/client/workflow/stream_clients';
import { WorkflowStreamClient } from '@/client/workflow/WorkflowStreamClient';
import { register_values } from '@/db/values/register_values';
import * as geolocation from '@/geolocation/client_geolocation';
import { appquery } from '@/lang/appquery';
import { register_logger } from '@/logger';
import * as performance_report from '@/monitoring/apm_flush';
import * as element_service from '@/services/client/element_service';
import * as plugin_loader from '@/services/shared/plugin_loader_init';
import * as module_registry from '@/shared/safe_require';
import * as helpers from '@/u';
import { error_append } from '@/u/shared/errors';
import { offer_members } from '@/u/shared/on_demand';
import * as default_lib from './default_lib';

export type Step = readonly [name: string, run: () => void];

/** What phones and web pages set up alike, in this order. `packages` are for the code of plugins. */
export const shared_steps = (packages?: () => Record<string, unknown>): readonly Step[] => [
  ['shared modules', () => module_registry.safe_register_on_demand(() => shared_modules)],
  ['globals', () => offer_members(globalThis, offered)],
  ['lib creator', default_lib.register],
  ['log backend', () => register_logger(client_logger)],
  ['performance report', performance_report.start],
  ['plugin loader', () => plugin_loader.initialize(packages)],
  ['database values', register_values],
  ['geocoding', geolocation.init],
  ['element service', element_service.initialize],
  ['workflow checks', workflow_checks.initialize],
  ['streamed workflows', () => register_stream_client((event) => new WorkflowStreamClient(event))],
];

/** What code that comes with an app finds by name. Each is loaded when it is first asked for. */
const offered: Record<string, () => unknown> = {
  appquery: () => appquery,
  safe_require: () => module_registry,
  u: () => helpers,
};

/**
 * Runs everything that must stand before the first draw. A step may rely on all steps before it and on
 * none after it. One that fails ends the start: nothing is drawn on half a runtime.
 */
export function run_steps(steps: readonly Step[]): void {
  for (const [name, run] of steps) error_append(`(at the start, step "${name}")`, run);
}
