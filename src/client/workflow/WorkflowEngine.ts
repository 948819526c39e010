import { type Key, MakeKey } from '@/u/shared/async/k_async';

/** Runs the app's workflows. None run yet; what the rest of the runtime asks of it is answered. */
export class WorkflowEngine {
  readonly _initialized = MakeKey(null, 'workflow engine initialized');
  /** The server runs a revision that this runtime can't speak to. */
  bad_revision = false;
  /** While true, a web page is left without a warning. */
  about_to_change_page = false;
  /** Shows problems to the app's owner, beside the running web page. A phone has none. */
  debugger?: {
    reportError(problem: Record<string, unknown>): void;
    getRequestSize(url: string): void;
    workflow_mode?: string;
  };

  initialize(): void {
    this._initialized.turn();
  }

  initialize_key(): Key {
    return this._initialized;
  }

  /** Calls back while no workflow waits for the server. */
  wait_for_server(callback: () => void): void {
    callback();
  }
}
