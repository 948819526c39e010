import { run_steps, shared_steps } from '@/lib/setup_steps';
import { begin_tasks_at_once } from '@/platform/tasks';
import { start_crash_reports } from './crash_reports';
import { install_global_error_handler } from './global_error_handler';
import { packages } from './packages';
import { registerElements } from './registerElements';
import { keep_splash_screen } from './splash_screen';

export function setup(): void {
  run_steps([
    ['global error handler', install_global_error_handler],
    ...shared_steps(() => packages),
    ['tasks', begin_tasks_at_once],
    ['native components', registerElements],
    ['crash reports', start_crash_reports],
    ['splash screen', keep_splash_screen],
  ]);
}
