import { log } from '@/logger';
import { failure_of_plugin } from '@/plugins/stray_failure';
import { ensure_kestro_error, OwnerError, UnexpectedError } from '@/u/shared/errors';
import { ownerError } from './native_host';

interface Engine {
  enablePromiseRejectionTracker?(options: {
    allRejections: boolean;
    onUnhandled(id: number, thrown: unknown): void;
  }): void;
}

/** Where the platform offers a hook for errors that nobody caught, logs and hands them on. */
export function install_global_error_handler(): void {
  if (typeof ErrorUtils === 'undefined') return;
  const end_runtime = ErrorUtils.getGlobalHandler();

  const tell = (thrown: unknown, is_fatal = false) => {
    const of_plugin = failure_of_plugin(thrown);
    const error = of_plugin ?? ensure_kestro_error(thrown);
    log(error);
    if (of_plugin) {
      // The app has lost no more than what the plugin wanted to do.
      ownerError(error.message, false);
    } else if (error instanceof OwnerError) {
      ownerError(error.message, is_fatal);
    } else if (is_fatal) {
      const fatal = new UnexpectedError('Fatal mobile error', { error });
      log(fatal);
      end_runtime(fatal, is_fatal);
    }
  };
  ErrorUtils.setGlobalHandler(tell);
  // The engine keeps to itself what fails in a promise that nobody waits for, unless it is asked.
  (globalThis as { HermesInternal?: Engine }).HermesInternal?.enablePromiseRejectionTracker?.({
    allRejections: true,
    onUnhandled: (_id, thrown) => tell(thrown),
  });
}
