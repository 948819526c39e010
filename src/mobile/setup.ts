import * as client_logger from '@/client/client_logger';
import '@/client/register_shared_modules';
import * as workflow_checks from '@/client/workflow/element_checks';
import { register_values } from '@/db/values/register_values';
import * as geolocation from '@/geolocation/client_geolocation';
import { appquery } from '@/lang/appquery';
import * as default_lib from '@/lib/default_lib';
import { register_logger } from '@/logger';
import * as performance_report from '@/monitoring/apm_flush';
import * as element_service from '@/services/client/element_service';
import * as plugin_loader from '@/services/shared/plugin_loader_init';
import * as module_registry from '@/shared/safe_require';
import * as helpers from '@/u';
import { error_append } from '@/u/shared/errors';
import { on_demand } from '@/u/shared/on_demand';
import { start_crash_reports } from './crash_reports';
import { install_global_error_handler } from './global_error_handler';
import { mark } from './marks';
import { registerElements } from './registerElements';
import { keep_splash_screen } from './splash_screen';

/**
 * Everything that must stand before the first draw, in its order. A step may rely on all steps
 * above it and on none below.
 */
const steps: ReadonlyArray<[name: string, run: () => void]> = [
  ['global error handler', install_global_error_handler],
  ['globals', () => on_demand(offered, globalThis)],
  ['lib creator', default_lib.register],
  ['log backend', () => register_logger(client_logger)],
  ['performance report', performance_report.start],
  ['plugin loader', plugin_loader.initialize],
  ['database values', register_values],
  ['geocoding', geolocation.init],
  ['element service', element_service.initialize],
  ['workflow checks', workflow_checks.initialize],
  ['native components', registerElements],
  ['crash reports', start_crash_reports],
  ['splash screen', keep_splash_screen],
];

/** What code that comes with an app finds by name. Each is loaded when it is first asked for. */
const offered: Record<string, () => unknown> = {
  appquery: () => appquery,
  safe_require: () => module_registry,
  u: () => helpers,
};

/** A step that fails ends the start: nothing is drawn on half a runtime. */
export function setup(): void {
  for (const [name, run] of steps) {
    error_append(`(at the start, step "${name}")`, run);
    mark(name);
  }
}
