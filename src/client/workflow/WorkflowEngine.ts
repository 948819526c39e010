import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { FakeKey, type Key, MakeKey, PromiseClass } from '@/u/shared/async/k_async';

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
    /** Whether it takes the click for itself. */
    elementClicked?(instance: ElementInstance): boolean;
    onInspectorClick?(instance: ElementInstance): void;
    onInspectorHover?(instance: ElementInstance): void;
    leftElement?(instance: ElementInstance): void;
  };

  initialize(): void {
    this._initialized.turn();
  }

  initialize_key(): Key {
    return this._initialized;
  }

  /** Gives the events that ran. */
  run_workflows(
    _context: { element: ElementInstance },
    _events: AuthorValue,
  ): PromiseClass<AuthorValue[]> {
    return new PromiseClass<AuthorValue[]>([]);
  }

  /** Turned while no workflow runs, here or on the server. */
  everything_done_key(): Key {
    return FakeKey();
  }

  /** Calls back while no workflow waits for the server. */
  wait_for_server(callback: () => void): void {
    callback();
  }
}
