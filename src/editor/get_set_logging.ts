import { info } from '@/logger';
import { capture_stack } from '@/u/shared/errors';
import { is_debug_mode, is_edit_mode, on_server } from '@/u/shared/run_environment';

/* Sets of choices are made for the editor. Made elsewhere, they cost time that nobody sees. */

const MESSAGE = 'Calling get_set in runmode or on the server';

const seen = new Set<string>();
/** How many sets are being made: what they make themselves is not logged. */
let running = 0;

const in_test_worker = () => !!globalThis.process?.env?.VITEST_WORKER_ID;

export function handle_unexpected_set_creation<T>(
  create: () => T,
  { set_name, allow_logging }: { set_name: string; allow_logging?: boolean },
): T {
  if (in_test_worker()) return create();
  if (allow_logging) log_possible_unexpected_set_creation(set_name);
  running++;
  try {
    return create();
  } finally {
    running--;
  }
}

/** Once for each place in the code. */
export function log_possible_unexpected_set_creation(set_name: string): void {
  const in_runmode = !is_edit_mode() && !is_debug_mode();
  if (in_test_worker() || running > 0 || (!in_runmode && !on_server())) return;
  const stack = capture_stack(MESSAGE, 1, 20);
  if (seen.has(stack)) return;
  seen.add(stack);
  info(MESSAGE, { set_name, on_server: on_server(), in_runmode, stack });
}
